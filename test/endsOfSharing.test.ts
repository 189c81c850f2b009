import { expect, test, vi } from 'vitest';
import type { MeetingRequestOptions } from '../src/location/meetingRequests';
import { addressOf, befriend, type Handset, openTown, PASSWORD, say, type Town } from './kit';
import { follow, settled, twoDevices } from './kit/addressBook';
import { passTime } from './kit/clock';
import {
  atHome,
  HOME,
  notesIn,
  north,
  openChat,
  placesIn,
  reaches,
  share,
  trackIn,
  twoFriends,
  walkTo,
} from './places';

/** The buttons under "Background sharing needs…". */
const [CANCEL, START_ANYWAY, TO_SETTINGS] = [0, 1, 2];
const HOUR_MS = 60 * 60 * 1000;
const ALL = { incoming: true, outgoing: true };

const rowsOf = ({ nuvra }: Handset): unknown => nuvra.state.shareRows;

async function isAskedToMeet({ nuvra }: Handset): Promise<void> {
  await reaches(() => nuvra.state.meetingRequestModal.show).toBe(true);
}

async function accept({ nuvra }: Handset): Promise<void> {
  const { fromUri, requestId } = nuvra.state.meetingRequestModal as { fromUri: string; requestId: string };
  const accepting = nuvra._acceptMeetingRequest({ fromUri, requestId });
  nuvra._closeMeetingRequestModal();
  await accepting;
}

test('who agrees after the request was taken back shares nothing, and can accept the next one', async () => {
  const { alice, bob } = await twoFriends();
  const ask = (options: MeetingRequestOptions = {}): Promise<void> =>
    bob.nuvra.sendMeetingRequest(alice.address, options);
  alice.phone.setPermission('location-always', 'denied');
  await ask();
  await isAskedToMeet(alice);
  const accepting = accept(alice);
  const question = await alice.phone.whenAsked('alert');
  expect(rowsOf(alice)).toMatchObject([{ type: 'meet', kind: null }]);
  bob.nuvra._locationEngine.stopLocationSharing(alice.address);
  await reaches(() => rowsOf(alice)).toEqual([]);
  await ask();
  await isAskedToMeet(alice);
  const sendMessage = vi.spyOn(alice.nuvra, 'sendMessage');
  alice.phone.answer(question, START_ANYWAY);
  await accepting;
  expect([rowsOf(alice), sendMessage.mock.calls]).toEqual([[], []]);
  alice.phone.setPermission('location-always', 'granted');
  await accept(alice);
  await reaches(() => notesIn(bob).at(-1)).toBe('Meet-up accepted');
  expect([alice, bob].map(rowsOf)).toMatchObject([[{ kind: 'meetingAccept' }], [{ kind: 'meetingRequest' }]]);
});

test('who has not agreed yet when the app ends can accept the request again', async () => {
  const { alice, bob } = await twoFriends();
  alice.phone.setPermission('location-always', 'denied');
  await bob.nuvra.sendMeetingRequest(alice.address, {});
  await isAskedToMeet(alice);
  const { expiresAt, requestId } = alice.nuvra.state.meetingRequestModal;
  void accept(alice);
  await alice.phone.whenAsked('alert');
  await alice.nuvra._locationEngine._persistActiveShares();
  alice.kill();
  alice.phone.setPermission('location-always', 'granted');
  await alice.open();
  await alice.registered();
  expect(rowsOf(alice)).toEqual([]);
  await alice.nuvra._promptMeetingRequest({ fromUri: bob.address, requestId: requestId!, expiresAt });
  await accept(alice);
  await reaches(() => notesIn(bob).at(-1)).toBe('Meet-up accepted');
});

test.each([
  ['it was stopped', ({ nuvra }: Handset, peer: string) => nuvra._locationEngine.stopLocationSharing(peer)],
  ['its time is over', () => vi.advanceTimersByTime(2 * HOUR_MS)],
])('what waits for a permission is listed, and never begins once %s', async (_, end) => {
  const { alice, bob } = await twoFriends();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  alice.phone.setPermission('location-always', 'denied');
  for (const hours of [1, 2]) {
    const starting = alice.nuvra._locationEngine.startLocationSharing(bob.address, hours * HOUR_MS, `${hours} hours`);
    alice.phone.answer(await alice.phone.whenAsked('alert'), TO_SETTINGS);
    expect(await starting).toBeNull();
  }
  expect(rowsOf(alice)).toMatchObject([{ uri: bob.address, type: 'share', kind: null, paused: true }]);
  end(alice, bob.address);
  alice.phone.setPermission('location-always', 'granted');
  alice.phone.openApp();
  await say(alice, bob.address, 'not today');
  await reaches(() => bob.nuvra.state.contactMessages[0]?.text).toBe('not today');
  expect([rowsOf(alice), placesIn(bob), notesIn(bob)]).toEqual([[], [], []]);
});

test('a share waits for the permission however often the user has to look for it', async () => {
  const { alice, bob } = await twoFriends();
  alice.phone.setPermission('location-always', 'denied');
  void alice.nuvra._locationEngine.startLocationSharing(bob.address, HOUR_MS, '1 hour');
  for (const permission of ['denied', 'granted'] as const) {
    alice.phone.answer(await alice.phone.whenAsked('alert'), TO_SETTINGS);
    await reaches(() => rowsOf(alice)).toMatchObject([{ paused: true }]);
    alice.phone.setPermission('location-always', permission);
    alice.phone.home();
    alice.phone.openApp();
  }
  await reaches(() => placesIn(bob)).toHaveLength(1);
});

test('a share that may no longer run after a restart waits, is taken up, or ends on both sides', async () => {
  const { alice, bob } = await twoFriends();
  await share(alice);
  await reaches(() => placesIn(bob)).toHaveLength(1);
  const restart = async (): Promise<void> => {
    await alice.nuvra._locationEngine._persistActiveShares();
    alice.phone.setPermission('location-always', 'denied');
    alice.kill();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
    await alice.open();
    await alice.registered();
    vi.advanceTimersByTime(8000);
  };
  await restart();
  alice.phone.answer(await alice.phone.whenAsked('alert'), TO_SETTINGS);
  await reaches(() => rowsOf(alice)).toMatchObject([{ kind: 'fixed', paused: true }]);
  alice.phone.setPermission('location-always', 'granted');
  walkTo(alice, north(300));
  alice.nuvra._locationEngine.resumeLocationSharing(bob.address);
  await reaches(() => trackIn(bob).at(-1)?.value).toMatchObject(north(300));
  expect(rowsOf(alice)).toMatchObject([{ paused: false }]);
  await restart();
  alice.phone.answer(await alice.phone.whenAsked('alert'), CANCEL);
  await reaches(() => notesIn(bob).at(-1)).toBe('📍 alice stopped sharing live location');
  expect(rowsOf(alice)).toEqual([]);
});

test.each([
  ['at the same moment', 'granted'],
  ['while one of them is still being asked for a permission', 'denied'],
] as const)('two who ask each other %s are one meeting', async (_, permission) => {
  const { alice, bob } = await twoFriends();
  alice.phone.setPermission('location-always', permission);
  const asking = alice.nuvra.sendMeetingRequest(bob.address, {});
  if (permission === 'denied') {
    const question = await alice.phone.whenAsked('alert');
    await bob.nuvra.sendMeetingRequest(alice.address, {});
    await isAskedToMeet(alice);
    alice.phone.setPermission('location-always', 'granted');
    alice.phone.answer(question, START_ANYWAY);
  } else {
    await bob.nuvra.sendMeetingRequest(alice.address, {});
  }
  await asking;
  const kinds = (): unknown[] => [alice, bob].flatMap(({ nuvra }) => nuvra.state.shareRows.map(({ kind }) => kind));
  await reaches(kinds).toEqual(['meetingRequest']);
  const asked = alice.nuvra.state.shareRows.length === 0 ? alice : bob;
  await reaches(() => [alice, bob].map(({ nuvra }) => nuvra.state.meetingRequestModal.show)).toEqual(
    [alice, bob].map((one) => one === asked),
  );
  await accept(asked);
  const { sessionId } = [alice, bob].find((one) => one !== asked)!.nuvra.state.shareRows[0]!;
  walkTo(alice, north(500));
  walkTo(bob, north(-500));
  const lastOf = (one: Handset, other: Handset): unknown =>
    other.nuvra.state.locationData[sessionId]?.findLast(({ author }) => author === one.address)?.value;
  await reaches(() => [lastOf(alice, bob), lastOf(bob, alice)]).toMatchObject([north(500), north(-500)]);
  expect([alice, bob].flatMap(notesIn).filter((note) => note.includes('ended'))).toEqual([]);
});

test('who takes a request back before it could leave leaves nothing at the other side', async () => {
  const { alice, bob } = await twoFriends();
  alice.phone.loseSatellites(true);
  void alice.nuvra.sendMeetingRequest(bob.address, {});
  await reaches(() => notesIn(alice)).toEqual(['📍 Meet-up requested']);
  alice.nuvra._locationEngine.stopLocationSharing(bob.address);
  await say(alice, bob.address, 'never mind');
  await reaches(() => bob.nuvra.state.contactMessages[0]?.text).toBe('never mind');
  expect(notesIn(bob)).toEqual([]);
});

test('a meeting that was accepted or ended on one device is so on the other one', async () => {
  const { alice, bob, town } = await twoFriends();
  const tablet = await atHome(town, 'alice', { phone: 'tablet' });
  await befriend(tablet, 'bob');
  await openChat(tablet, bob);
  alice.phone.setPermission('location-always', 'denied');
  await bob.nuvra.sendMeetingRequest(alice.address, {});
  await Promise.all([alice, tablet].map(isAskedToMeet));
  const accepting = accept(alice);
  alice.phone.answer(await alice.phone.whenAsked('alert'), TO_SETTINGS);
  await accepting;
  await accept(tablet);
  await reaches(() => rowsOf(alice)).toMatchObject([{ owned: false, type: 'meet' }]);
  alice.phone.setPermission('location-always', 'granted');
  alice.phone.openApp();
  alice.nuvra._locationEngine.stopLocationSharing(bob.address);
  await reaches(() => [alice, tablet, bob].map(rowsOf)).toEqual([[], [], []]);
  const outcomeAt = ({ nuvra }: Handset): unknown =>
    nuvra.state.contactMessages.find(({ contentType }) => contentType.includes('location'))?.metadata['meetOutcome'];
  await reaches(() => [alice, tablet, bob].map(outcomeAt)).toEqual(['ended', 'ended', 'ended']);
});

test('who is asked for their place, and answers on two devices, shares it from one', async () => {
  const { alice, bob, town } = await twoFriends();
  const tablet = await atHome(town, 'alice', { phone: 'tablet' });
  await befriend(tablet, 'bob');
  await openChat(tablet, bob);
  alice.phone.setPermission('location-always', 'denied');
  await bob.nuvra.sendLocationRequest(alice.address);
  const answer = async ({ nuvra }: Handset): Promise<void> => {
    await reaches(() => nuvra.state.locationRequestModal.show).toBe(true);
    const { fromUri, requestId } = nuvra.state.locationRequestModal as { fromUri: string; requestId: string };
    void nuvra._acceptLocationRequest({ fromUri, requestId }, { kind: 'fixed', durationMs: HOUR_MS });
  };
  await answer(alice);
  alice.phone.answer(await alice.phone.whenAsked('alert'), TO_SETTINGS);
  await reaches(() => rowsOf(alice)).toMatchObject([{ owned: true, paused: true }]);
  await answer(tablet);
  await reaches(() => rowsOf(alice)).toMatchObject([{ owned: false, type: 'share' }]);
});

test('a dialog that asks before it knows where to meet shows the place as soon as it comes', async () => {
  const { alice, bob } = await twoFriends();
  bob.loseNetwork();
  await expect.poll(() => bob.nuvra.state.registrationState).toBe('failed');
  await alice.nuvra.sendMeetingRequest(bob.address, { destination: HOME });
  const { expiresAt, sessionId } = alice.nuvra.state.shareRows[0]!;
  const notice = { action: 'meeting_request', messageId: sessionId, expires: new Date(expiresAt!).toISOString() };
  bob.nuvra._registerMeetingRequestFromPush(alice.address, notice);
  expect(bob.nuvra.state.meetingRequestModal).toMatchObject({ requestId: sessionId, destination: null });
  bob.regainNetwork();
  await reaches(() => bob.nuvra.state.meetingRequestModal.destination).toEqual(HOME);
});

test('who deletes a conversation on one device is no longer seen from the other one, and only there', async () => {
  const { alice, bob, town } = await twoFriends();
  const carol = await atHome(town, 'carol');
  const tablet = await atHome(town, 'alice', { phone: 'tablet' });
  for (const one of [alice, tablet]) await befriend(one, 'carol');
  await befriend(tablet, 'bob');
  await befriend(carol, 'alice');
  await share(alice);
  await alice.nuvra._locationEngine.startLocationSharing(carol.address, 60_000, '1 minute');
  await reaches(() => rowsOf(tablet)).toHaveLength(2);
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
  await tablet.nuvra.deleteMessages(bob.address, true, ALL);
  const deletedAt = Date.now();
  const lastAt = (): number => new Date(trackIn(alice).at(-1)!.timestamp!).getTime();
  await reaches(() => lastAt() - deletedAt).toBeGreaterThan(1000);
  alice.regainNetwork();
  await reaches(() => rowsOf(alice)).toMatchObject([{ uri: carol.address }]);
  await reaches(() => notesIn(bob).at(-1)).toBe('📍 alice stopped sharing live location');
});

test('whoever is blocked hears of the end, and no longer sees where the user goes', async () => {
  const { alice, bob } = await twoFriends();
  await share(alice);
  await reaches(() => placesIn(bob)).toHaveLength(1);
  alice.nuvra.toggleBlocked(alice.nuvra.lookupContact(bob.address)!);
  await reaches(() => rowsOf(alice)).toEqual([]);
  walkTo(alice, north(3000));
  await alice.nuvra._locationEngine.startLocationSharing(bob.address, HOUR_MS, '1 hour', { kind: 'fixed' });
  await reaches(() => notesIn(bob).at(-1)).toMatch(/stopped sharing/);
  expect(trackIn(bob).at(-1)?.value?.latitude).toBeCloseTo(HOME.latitude, 4);
});

test('who deletes the bubble on another device, or the contact, is no longer seen', async () => {
  const { alice, bob, town } = await twoFriends();
  const tablet = await atHome(town, 'alice', { phone: 'tablet' });
  await befriend(tablet, 'bob');
  await openChat(tablet, bob);
  const STOPPED = '📍 alice stopped sharing live location';
  const stopsHeard = (): number => notesIn(bob).filter((note) => note === STOPPED).length;
  await share(alice);
  await reaches(() => placesIn(tablet)).toHaveLength(1);
  await tablet.nuvra.deleteMessage(placesIn(tablet)[0]!, bob.address);
  await reaches(() => rowsOf(alice)).toEqual([]);
  await reaches(stopsHeard).toBe(1);
  await share(alice);
  await reaches(() => placesIn(bob)).toHaveLength(1);
  await alice.nuvra.softDeleteContacts([bob.address]);
  expect(rowsOf(alice)).toEqual([]);
  await reaches(stopsHeard).toBe(2);
});

test('nothing tells of a share any more once its chat was cleared, also after the next start', async () => {
  const { alice, bob } = await twoFriends();
  await share(bob);
  await reaches(() => placesIn(alice)).toHaveLength(1);
  bob.nuvra._locationEngine.stopLocationSharing(alice.address);
  await reaches(() => notesIn(alice)).toHaveLength(2);
  await alice.nuvra.deleteMessages(bob.address, false, ALL);
  await alice.reopen();
  await alice.registered();
  await reaches(() => alice.nuvra.state.journalSyncActive).toBe(false);
  await openChat(alice, bob);
  expect(alice.nuvra.state.contactMessages).toEqual([]);
});

test('a share ends when its conversation is removed on another device, unless it began later', async () => {
  const { alice, bob } = await twoFriends();
  await share(alice);
  await reaches(() => placesIn(bob)).toHaveLength(1);
  await alice.nuvra.removeConversation(bob.address, Date.now() - HOUR_MS);
  expect(rowsOf(alice)).toHaveLength(1);
  await alice.nuvra.removeConversation(bob.address, Date.now());
  expect(rowsOf(alice)).toEqual([]);
});

test('whoever is blocked in a tunnel never learns where that was', async () => {
  const { alice, bob } = await twoFriends();
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
  await share(alice);
  walkTo(alice, north(100));
  await reaches(() => trackIn(alice).at(-1)?.value).toMatchObject(north(100));
  alice.nuvra.toggleBlocked(alice.nuvra.lookupContact(bob.address)!);
  await alice.nuvra._locationEngine.shareLocationOnce(bob.address);
  alice.regainNetwork();
  await reaches(() => notesIn(bob)).toEqual(['📍 alice stopped sharing live location']); // after all positions
  expect(placesIn(bob)).toEqual([]);
});

/** Alice's phone and tablet share a book, and bob is in it. */
async function withTablet(): Promise<{ alice: Handset; bob: Handset; town: Town; blockOnTablet(): Promise<void> }> {
  const town = await openTown({ addressBook: true });
  const [alice, tablet] = await twoDevices(town);
  const bob = await atHome(town, 'bob');
  walkTo(alice, HOME);
  await alice.nuvra.setAccountSetting('disclaimers.locationPolicy', true);
  await befriend(alice, 'bob');
  await settled(alice);
  await follow(tablet);
  await openChat(alice, bob);
  await openChat(bob, alice);
  const blockOnTablet = async (): Promise<void> => {
    tablet.nuvra.toggleBlocked(tablet.nuvra.lookupContact(bob.address)!);
    await settled(tablet);
  };
  return { alice, bob, town, blockOnTablet };
}

test('whoever is blocked on the tablet, with the phone in a tunnel, never learns where that was', async () => {
  const { alice, blockOnTablet, bob } = await withTablet();
  await alice.nuvra.setAccountSetting('location.tickIntervalSec', 0.2);
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
  await share(alice);
  walkTo(alice, north(100));
  await reaches(() => trackIn(alice).at(-1)?.value).toMatchObject(north(100));
  await blockOnTablet();
  alice.regainNetwork();
  await reaches(() => notesIn(bob)).toEqual([expect.stringMatching(/stopped sharing/)]);
  expect(placesIn(bob)).toEqual([]);
});

test.each([
  ['as soon as it is back', 0, ({ nuvra }: Handset) => nuvra.canSend()],
  ['while its address book is still to come', 0, ({ nuvra }: Handset) => nuvra._isInStep()],
  ['while the server refuses its address book for ten seconds', 4, ({ nuvra }: Handset) => nuvra._isInStep()],
])('whoever is blocked on the tablet does not see where the phone is %s', async (_, times, isBack) => {
  const { alice, blockOnTablet, bob, town } = await withTablet();
  await share(alice);
  await reaches(() => trackIn(bob)).toHaveLength(1);
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
  await blockOnTablet();
  walkTo(alice, north(2000));
  const [entry] = alice.nuvra._locationEngine.shares.all();
  if (times > 0) await town.server.controls.disturbBook({ request: 'addressbook-fetch', what: '503 Busy', times });
  alice.regainNetwork();
  await expect.poll(() => isBack(alice), { interval: 1 }).toBe(true);
  await alice.nuvra._locationEngine.sendLocationUpdate(entry!);
  await reaches(() => notesIn(bob).at(-1)).toMatch(/stopped sharing/);
  expect(trackIn(bob).filter(({ value }) => value!.latitude > north(1000).latitude)).toEqual([]);
});

test('a file that is sent in a second tunnel leaves at its end, also while a position still waits from the first', async () => {
  const { alice, bob, town } = await withTablet();
  await alice.nuvra.setAccountSetting('location.tickIntervalSec', 0.2);
  await share(alice);
  const loseNetwork = async (): Promise<void> => {
    alice.loseNetwork();
    await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
  };
  await loseNetwork();
  walkTo(alice, north(500));
  await reaches(() => trackIn(alice).at(-1)?.value).toMatchObject(north(500));
  await town.server.controls.disturbBook({ request: 'addressbook-fetch', what: 'no answer' });
  alice.regainNetwork();
  await expect.poll(() => alice.nuvra._blocksHeard !== null, { interval: 1 }).toBe(true);
  await loseNetwork();
  await town.server.controls.calmDown();
  const uri = `${alice.platform.files.caches}/picked`;
  await alice.platform.files.writeBytes(uri, new Uint8Array(2000));
  const message = (await alice.nuvra.file2ChatMessage({ uri, fileName: 'notes.pdf' }, bob.address))!;
  await alice.nuvra.sendMessage(bob.address, message, 'application/nuvra-file-transfer');
  alice.regainNetwork();
  await expect.poll(() => bob.nuvra.state.contactMessages.map(({ _id }) => _id)).toContain(message._id);
});

test.each([
  ['stops', async ({ nuvra }: Handset, peer: string) => nuvra._locationEngine.stopLocationSharing(peer)],
  ['deletes the bubble', (tablet: Handset, peer: string) => tablet.nuvra.deleteMessage(placesIn(tablet)[0]!, peer)],
])('who %s on the tablet, with the phone in a tunnel, is not seen where it comes out', async (_, end) => {
  const { alice, bob, town } = await twoFriends();
  const tablet = await atHome(town, 'alice', { phone: 'tablet' });
  await befriend(tablet, 'bob');
  await openChat(tablet, bob);
  await share(alice);
  await reaches(() => placesIn(tablet)).toHaveLength(1);
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
  await end(tablet, bob.address);
  const endedAt = Date.now();
  walkTo(alice, north(2000));
  await reaches(() => trackIn(alice).at(-1)?.value).toMatchObject(north(2000));
  const leaving = vi.spyOn(alice.nuvra, '_sendMessage');
  alice.regainNetwork();
  await reaches(() => rowsOf(alice)).toEqual([]);
  await alice.nuvra._locationTurns.take(bob.address, async () => undefined); // behind all that has waited
  const found = leaving.mock.calls.filter(
    ([{ body, timestamp }]) => body.includes('PGP') && timestamp.getTime() > endedAt,
  );
  expect(found).toEqual([]);
});

test.each([
  ['the conversation', ({ nuvra }: Handset, peer: string) => nuvra.deleteMessages(peer, true, ALL)],
  ['what they have sent', ({ nuvra }: Handset, peer: string) => nuvra.deleteMessages(peer, true, { outgoing: true })],
  ['the contact', ({ nuvra }: Handset, peer: string) => nuvra.softDeleteContacts([peer])],
])('who stops in a tunnel and deletes %s there has stopped for the other side too', async (_, remove) => {
  const { alice, bob } = await twoFriends();
  await share(alice);
  await reaches(() => placesIn(bob)).toHaveLength(1);
  const [id] = placesIn(bob);
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
  alice.nuvra._locationEngine.stopLocationSharing(bob.address);
  await reaches(() => notesIn(alice).at(-1)).toBe('📍 Stopped sharing live location');
  await remove(alice, bob.address);
  alice.regainNetwork();
  // His line about it goes with the bubble, if that is taken back after the end.
  await reaches(() => bob.nuvra.hasStoredLocationStop(id!)).toBe(true);
});

test('only reading takes the marks of what is unread, and no end of a share moves anybody in the list', async () => {
  const { alice, bob, town } = await twoFriends();
  const carol = await atHome(town, 'carol');
  await befriend(alice, 'carol');
  await befriend(carol, 'alice');
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true });
  const { _locationEngine: engine } = alice.nuvra;
  await engine.startLocationSharing(bob.address, HOUR_MS, '1 hour');
  await engine.startLocationSharing(carol.address, 2 * HOUR_MS, '2 hours');
  await reaches(() => placesIn(bob)).toHaveLength(1);
  alice.nuvra.selectContact(null);
  for (const id of ['b1', 'b2', 'b3']) await say(bob, alice.address, 'hello', id);
  for (const id of ['c1', 'c2']) await say(carol, alice.address, 'hello', id);
  const list = (): unknown =>
    [bob, carol].map(({ address }) => {
      const { direction, timestamp, unread } = alice.nuvra.lookupContact(address)!;
      return { direction, timestamp, unread };
    });
  const unread = [{ unread: ['b1', 'b2', 'b3'] }, { unread: ['c1', 'c2'] }];
  await reaches(list).toMatchObject(unread);
  const before = list();
  passTime(HOUR_MS);
  await reaches(() => rowsOf(alice)).toMatchObject([{ uri: carol.address }]);
  engine.stopLocationSharing(carol.address);
  await openChat(carol, alice);
  await reaches(() => notesIn(carol).at(-1)).toBe('📍 alice stopped sharing live location');
  expect([list(), alice.nuvra.state.shareRows]).toEqual([before, []]);
  await say(alice, bob.address, 'forwarded');
  await reaches(list).toMatchObject([{ direction: 'outgoing', ...unread[0] }, unread[1]!]);
});

test('a place that is found after the account was changed goes to nobody', async () => {
  const { alice, bob } = await twoFriends();
  alice.phone.loseSatellites(true);
  const sharing = alice.nuvra._locationEngine.shareLocationOnce(bob.address);
  await reaches(() => notesIn(alice)).toEqual(['📍 Location will be shared as soon as it is acquired…']);
  await alice.nuvra.switchAccount(addressOf('carol'), PASSWORD);
  await alice.registered();
  await befriend(alice, 'bob');
  alice.phone.loseSatellites(false);
  await sharing;
  await say(alice, bob.address, 'I am carol');
  await reaches(() => bob.nuvra.lookupContact(addressOf('carol'))?.lastMessage).toBe('I am carol');
  expect(placesIn(bob)).toEqual([]);
  expect(bob.nuvra.lookupContact(addressOf('carol'))?.unread).toHaveLength(1);
});
