import { expect, test, vi } from 'vitest';
import { locationMessage } from '../src/location/locationMessage';
import type { MeetingRequestOptions } from '../src/location/meetingRequests';
import { befriend, type Handset, say } from './kit';
import { passTime, stopClock } from './kit/clock';
import { atHome, HOME, notesIn, north, openChat, placesIn, reaches, trackIn, twoFriends, walkTo } from './places';

/** Opens the other side's dialog, as their chat is open. */
async function invite(from: Handset, to: Handset, options: MeetingRequestOptions = {}): Promise<string> {
  await from.nuvra.sendMeetingRequest(to.address, options);
  await reaches(() => to.nuvra.state.meetingRequestModal).toMatchObject({ show: true, fromUri: from.address });
  return to.nuvra.state.meetingRequestModal.requestId!;
}

/** As the dialog's button does it. */
async function accept({ nuvra }: Handset, excludeOriginRadiusMeters = 0): Promise<void> {
  const { fromUri, requestId } = nuvra.state.meetingRequestModal as { fromUri: string; requestId: string };
  const accepting = nuvra._acceptMeetingRequest({ fromUri, requestId, excludeOriginRadiusMeters });
  nuvra._closeMeetingRequestModal();
  await accepting;
}

const outcomesOf = ({ nuvra }: Handset): unknown[] =>
  nuvra.state.contactMessages
    .filter(({ contentType }) => contentType.includes('location'))
    .map(({ metadata }) => metadata['meetOutcome']);

test('two people who arrive at the agreed place are told to look around, whatever they look at', async () => {
  const { alice, bob } = await twoFriends();
  const told = [alice, bob].map(({ nuvra }) => vi.spyOn(nuvra, 'displayAndroidMessageNotification'));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  walkTo(alice, north(900));
  walkTo(bob, north(-900));
  await invite(alice, bob, { destination: HOME });
  expect(bob.nuvra.state.meetingRequestModal.destination).toEqual(HOME);
  await accept(bob);
  await reaches(() => notesIn(alice)).toEqual(['📍 Meet-up requested', 'Meet-up accepted']);
  expect(notesIn(bob)).toEqual(['Meet-up request by alice', 'Meet-up accepted']);
  for (const { nuvra } of [alice, bob]) nuvra.selectContact(null);

  walkTo(alice, north(29));
  walkTo(bob, north(-29));
  const texts = (): string[][] => told.map(({ mock }) => mock.calls.map(([{ body }]) => body));
  await reaches(texts).toEqual([['You are close to each other'], ['You are close to each other']]);
  vi.advanceTimersByTime(15_000);
  const both = ['You are close to each other', 'Look around you to find me!'];
  await reaches(texts).toEqual([both, both]);

  vi.setSystemTime(Date.now() + 9 * 60 * 60 * 1000); // long after it would have expired
  vi.runOnlyPendingTimers();
  for (const [one, other] of [
    [alice, bob],
    [bob, alice],
  ] as const) {
    one.nuvra.selectChatContact(other.address);
    await reaches(() => outcomesOf(one)).toEqual(['succeeded']);
    expect(one.nuvra.state.shareRows).toEqual([]);
  }
  expect([notesIn(alice).at(-1), notesIn(bob).at(-1)]).toEqual(['Meet-up accepted', 'Meet-up accepted']);
});

test('nobody learns where somebody sets off who hides it', async () => {
  const { alice, bob } = await twoFriends();
  const id = await invite(alice, bob, { excludeOriginRadiusMeters: 500 });
  await accept(bob);
  walkTo(alice, north(400));
  await reaches(() => alice.nuvra.state.localOwnerCoordsByMid[id]).toMatchObject({ ...north(400), radiusMeters: 500 });
  const fromAlice = (): number[] =>
    trackIn(bob)
      .filter(({ author }) => author === alice.address)
      .map(({ value }) => Math.round(Math.abs(value!.latitude - HOME.latitude) * 111_195));
  expect(trackIn(bob)[0]).toMatchObject({ privacyDeferred: true, privacyDeferredRadiusMeters: 500, dummy: true });
  expect(fromAlice()).toHaveLength(1);
  walkTo(alice, north(600));
  await reaches(fromAlice).toContain(600);
  expect(fromAlice()).not.toContain(400);

  const [shown] = trackIn(bob);
  alice.nuvra._locationEngine.stopLocationSharing(bob.address);
  walkTo(alice, north(20));
  const next = await invite(alice, bob, { excludeOriginRadiusMeters: 500 });
  await reaches(() => bob.nuvra.state.locationData[next]?.[0]?.value).toEqual(shown!.value);
});

test('who meets so near home that nobody sees them there is told to look around, and seen no more', async () => {
  const { alice, bob } = await twoFriends();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  await invite(bob, alice, { destination: north(300) });
  await accept(alice, 500);
  for (const handset of [alice, bob]) walkTo(handset, north(300));
  await reaches(() => alice.phone.view().notifications.length).toBe(1); // "You are close to each other"
  vi.advanceTimersByTime(15_000);
  await reaches(() => [alice, bob].map(outcomesOf)).toEqual([['succeeded'], ['succeeded']]);
  expect([alice, bob].map(({ nuvra }) => nuvra.state.shareRows)).toEqual([[], []]);
});

test('who hides where they set off can end that on their tablet, which never shares in its place', async () => {
  const { alice, bob, town } = await twoFriends();
  const id = await invite(alice, bob, { excludeOriginRadiusMeters: 500 });
  await accept(bob);
  const tablet = await atHome(town, 'alice', { phone: 'tablet' });
  const rows = (): unknown => tablet.nuvra.state.shareRows;
  await reaches(rows).toMatchObject([{ sessionId: id, owned: false }]);
  await befriend(tablet, 'bob');
  await openChat(tablet, bob);
  walkTo(alice, north(600));
  await reaches(() => tablet.nuvra.state.locationData[id]?.at(-1)?.value).toMatchObject(north(600));
  walkTo(alice, HOME); // hidden once more
  stopClock();
  passTime(600_000);
  tablet.nuvra._mirrorInactivitySweep();
  expect(rows()).toHaveLength(1);
  const { metadata } = tablet.nuvra.state.contactMessages.find(({ _id }) => _id === id)!;
  expect(tablet.nuvra.getLocationShareState(bob.address, id, metadata)).toBe('stopped');
  expect(tablet.nuvra.resumeLocationShare(bob.address, id, metadata)).toBe(false);
  tablet.nuvra._locationEngine.stopLocationSharing(bob.address);
  await reaches(() => [alice, bob, tablet].map(({ nuvra }) => nuvra.state.shareRows)).toEqual([[], [], []]);
});

test('who hid as they accepted is not shown by "Resume" when their phone, with a wrong clock, has lost the share', async () => {
  const { alice, bob } = await twoFriends();
  const id = await invite(bob, alice);
  await accept(alice, 500);
  walkTo(alice, north(600));
  const records = (): unknown[] => (alice.nuvra.state.locationData[id] ?? []).map(({ author }) => author);
  await reaches(records).toContain(alice.address);
  alice.kill();
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 24 * 60 * 60 * 1000 });
  await alice.open();
  await alice.registered();
  vi.useRealTimers();
  await openChat(alice, bob);
  await reaches(records).toContain(alice.address);
  const { metadata } = alice.nuvra.state.contactMessages.find(({ _id }) => _id === id)!;
  expect(alice.nuvra.getLocationShareState(bob.address, id, metadata)).toBe('stopped');
});

test('who hides where they set off asks the other side also when no position is found at first', async () => {
  const { alice, bob } = await twoFriends();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  alice.phone.loseSatellites(true);
  await vi.advanceTimersByTimeAsync(11_000); // the last position is too old by now
  const asking = alice.nuvra.sendMeetingRequest(bob.address, { excludeOriginRadiusMeters: 500 });
  await reaches(() => notesIn(alice)).toEqual(['📍 Meet-up requested']);
  await vi.advanceTimersByTimeAsync(20_000);
  await asking;
  alice.phone.loseSatellites(false);
  await reaches(() => bob.nuvra.state.meetingRequestModal.show).toBe(true);
});

test('who hides, and whose app ends before it has found them, is not shown where it finds them later', async () => {
  const { alice, bob } = await twoFriends();
  alice.phone.loseSatellites(true);
  void alice.nuvra.sendMeetingRequest(bob.address, { excludeOriginRadiusMeters: 500 });
  await reaches(() => notesIn(alice)).toEqual(['📍 Meet-up requested']);
  await alice.nuvra._locationEngine._persistActiveShares();
  alice.kill();
  await alice.open();
  await alice.registered();
  expect(alice.nuvra.state.shareRows).toEqual([]);
  await openChat(alice, bob);
  expect(notesIn(alice)).toEqual(['📍 Meet-up requested', 'Meeting stopped']);
});

test.each([
  ['what they have read', 1, 1],
  ['a day', 80_000, 24],
])('whoever is asked to meet for years is seen for %s', async (_what, hoursShown, hoursSeen) => {
  const { alice, bob } = await twoFriends();
  alice.nuvra.selectContact(null);
  const inHours = (hours: number): number => Date.now() + hours * 3_600_000;
  alice.nuvra._noteIncomingMeetingRequest(bob.address, {
    action: 'location',
    messageId: 'm1',
    expires: inHours(80_000),
  });
  const request = JSON.stringify({ request_type: 'meeting', expires: inHours(hoursShown) });
  alice.nuvra._handleNuvraRequest(bob.address, request, { messageId: 'm1' });
  await reaches(() => alice.nuvra.state.meetingRequestModal.show).toBe(true);
  await accept(alice);
  const [share] = alice.nuvra._locationEngine.shares.all();
  expect(Math.round((share!.expiresAt - Date.now()) / 3_600_000)).toBe(hoursSeen);
});

test('who was away when it was declined hears of it later, and shares no longer', async () => {
  const { alice, bob } = await twoFriends();
  const requestId = await invite(alice, bob);
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
  await bob.nuvra._rejectMeetingRequest({ fromUri: alice.address, requestId });
  expect([notesIn(bob).at(-1), placesIn(bob)]).toEqual(['Meet-up declined', []]);
  expect(alice.nuvra.state.shareRows).toHaveLength(1);
  alice.regainNetwork();
  await reaches(() => notesIn(alice)).toEqual(['📍 Meet-up requested', 'bob declined your meet-up request']);
  expect(alice.nuvra.state.shareRows).toEqual([]);
  await reaches(() => outcomesOf(alice)).toEqual(['cancelled']);
});

test('an answer that could not leave leaves later, and what follows by itself is no news', async () => {
  const { alice, bob } = await twoFriends();
  const id = await invite(alice, bob);
  bob.loseNetwork();
  await expect.poll(() => bob.nuvra.state.registrationState).toBe('failed');
  await accept(bob);
  bob.nuvra.selectContact(null);
  expect(notesIn(alice)).toEqual(['📍 Meet-up requested']);
  bob.regainNetwork();
  await reaches(() => notesIn(alice)).toEqual(['📍 Meet-up requested', 'Meet-up accepted']);
  walkTo(alice, north(400));
  await reaches(() => bob.nuvra._locationEngine.meetings.find(id)?.other.now).toMatchObject(north(400));
  expect(bob.nuvra.lookupContact(alice.address)?.unread).toEqual([]);
});

test('accepting waits for the permission, and the other side is told only then', async () => {
  const { alice, bob } = await twoFriends();
  alice.phone.setPermission('location-always', 'denied');
  await invite(bob, alice);
  const accepting = accept(alice);
  const question = await alice.phone.whenAsked('alert');
  expect(question.asked.title).toBe('Background sharing needs "Allow all the time"');
  alice.phone.answer(question, 2);
  await accepting;
  expect(alice.phone.view().place).toBe('settings');
  await reaches(() => notesIn(bob)).toEqual(['📍 Meet-up requested']);
  alice.phone.setPermission('location-always', 'granted');
  alice.phone.openApp();
  await reaches(() => notesIn(bob)).toEqual(['📍 Meet-up requested', 'Meet-up accepted']);
  expect(alice.nuvra.state.shareRows).toMatchObject([{ kind: 'meetingAccept' }]);
});

test('after a refusal the request can be accepted once more', async () => {
  const { alice, bob } = await twoFriends();
  alice.phone.setPermission('location-always', 'denied');
  const requestId = await invite(bob, alice);
  const accepting = accept(alice);
  alice.phone.answer(await alice.phone.whenAsked('alert'), 0);
  await accepting;
  const { _locationEngine: engine } = alice.nuvra;
  expect(engine.isMeetingRequestAcceptable(requestId, null)).toBe(true);
  await reaches(() => notesIn(bob)).toEqual(['📍 Meet-up requested']);
});

test('whoever only knows the id of a meeting can neither join nor end it', async () => {
  const { alice, bob, town } = await twoFriends();
  const mallory = await atHome(town, 'mallory');
  await befriend(mallory, 'alice');
  await befriend(alice, 'mallory');
  const sessionId = await invite(alice, bob);
  const send = (metadata: Record<string, unknown>): void =>
    mallory.nuvra._sendMessage({
      address: alice.address,
      body: JSON.stringify({ sessionId, ...metadata }),
      id: crypto.randomUUID(),
      contentType: 'application/nuvra-location-sharing',
      timestamp: new Date(),
    });
  for (const action of ['location_stop', 'meeting_accept', 'meeting_reject', 'meeting_end']) send({ action });
  // The last of her messages has been handled when this one is.
  await mallory.nuvra.sendLocationRequest(alice.address);
  await reaches(() => alice.nuvra._locationEngine.pendingLocationRequests.size).toBe(1);
  expect([notesIn(alice), outcomesOf(alice)]).toEqual([['📍 Meet-up requested'], [undefined]]);
  expect(alice.nuvra._locationEngine.hasStoppableSessionForBubble(bob.address, sessionId, true)).toBe(true);
  await accept(bob);
  await reaches(() => notesIn(alice)).toEqual(['📍 Meet-up requested', 'Meet-up accepted']);
  mallory.nuvra.selectChatContact(alice.address);
  expect(placesIn(mallory)).toEqual([]);
});

test('nobody is on their way to somebody who has not asked for it', async () => {
  const { alice, bob } = await twoFriends();
  alice.nuvra.selectContact(null);
  const place = { action: 'location', role: 'invited', messageId: 'made up', value: HOME } as const;
  await bob.nuvra._sendLocationSharing(alice.address, locationMessage('first', place));
  // The last of his messages has been handled when this one is.
  await bob.nuvra.sendLocationRequest(alice.address);
  await reaches(() => alice.nuvra._locationEngine.pendingLocationRequests.size).toBe(1);
  expect(alice.nuvra.lookupContact(bob.address)?.unread).toEqual([]);
  expect(alice.nuvra._locationEngine.meetings.find('made up')).toBeNull();
});

test('who arrives in a tunnel is seen there once they are out of it', async () => {
  const { alice, bob } = await twoFriends();
  walkTo(alice, north(900));
  const id = await invite(alice, bob, { destination: HOME });
  await accept(bob);
  const lastSeen = (of: Handset): unknown =>
    (of.nuvra.state.locationData[id] ?? []).findLast(({ author }) => author === alice.address)?.value;
  await reaches(() => lastSeen(bob)).toMatchObject(north(900));
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
  walkTo(alice, north(5));
  await reaches(() => lastSeen(alice)).toMatchObject(north(5));
  alice.regainNetwork();
  await reaches(() => lastSeen(bob)).toMatchObject(north(5));
});

test('who waits at the meeting point already is seen there by somebody who accepts late', async () => {
  const { alice, bob } = await twoFriends();
  walkTo(alice, north(900));
  const id = await invite(alice, bob, { destination: HOME });
  walkTo(alice, north(5));
  const seen = (): unknown =>
    bob.nuvra.state.locationData[id]?.findLast(({ author }) => author === alice.address)?.value;
  await reaches(seen).toMatchObject(north(5));
  await accept(bob);
  await reaches(() => notesIn(alice).join()).toContain('accepted');
  await say(alice, bob.address, 'I am here', 'm1');
  await reaches(() => bob.nuvra.state.contactMessages.some(({ text }) => text === 'I am here')).toBe(true);
  expect(seen()).toMatchObject(north(5));
});

test('who was at the meeting point says so once, and is not seen on their way home, also when the app starts anew', async () => {
  const { alice, bob } = await twoFriends();
  walkTo(alice, north(900));
  walkTo(bob, north(-900));
  const id = await invite(alice, bob, { destination: HOME });
  await accept(bob);
  walkTo(alice, north(5));
  const arrivals = (): number =>
    bob.nuvra.state.contactMessages.filter(({ text }) => text?.endsWith('arrived at the meeting point')).length;
  const seen = (): unknown[] =>
    (bob.nuvra.state.locationData[id] ?? []).flatMap(({ author, value }) => (author === alice.address ? [value] : []));
  await reaches(arrivals).toBe(1);
  await reaches(() => seen().at(-1)).toMatchObject(north(5));
  alice.kill();
  const before = seen();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  await alice.open();
  await alice.registered();
  const reports = vi.spyOn(alice.nuvra._locationEngine, '_report');
  for (const place of [north(900), north(5)]) {
    walkTo(alice, place);
    vi.advanceTimersByTime(8000);
    await reaches(() => reports.mock.calls.at(-1)?.[1]).toMatchObject(place);
  }
  await say(alice, bob.address, 'I went home', 'm1');
  await reaches(() => bob.nuvra.state.contactMessages.some(({ text }) => text === 'I went home')).toBe(true);
  expect([arrivals(), seen()]).toEqual([1, before]);
});
