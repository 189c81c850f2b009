import { expect, test, vi } from 'vitest';
import type { LocationPayload } from '../src/location/payload';
import { befriend, type Handset, openTown, say } from './kit';
import { stopClock, passTime } from './kit/clock';
import { atHome, HOME, notesIn, openChat, placesIn, reaches, share, trackIn, twoFriends } from './places';

test('whoever is asked where they are answers once, or for some hours', async () => {
  const { alice, bob } = await twoFriends();
  const asked = (): unknown => alice.nuvra.state.locationRequestModal;
  const shown = (): { fromUri: string; requestId: string } => asked() as ReturnType<typeof shown>;
  bob.nuvra._locationEngine.requestPeerLocation(alice.address);
  await reaches(asked).toMatchObject({
    show: true,
    fromUri: bob.address,
    plainShareLive: false,
    permissionLevel: 'always',
  });
  await alice.nuvra._acceptLocationRequest(shown(), { kind: 'once' });
  alice.nuvra._closeLocationRequestModal();
  await reaches(() => placesIn(bob)).toHaveLength(1);
  expect(bob.nuvra.state.contactMessages[0]).toMatchObject({ metadata: { one_shot: true, value: HOME } });
  expect(alice.nuvra.state.shareRows).toEqual([]);

  bob.nuvra._locationEngine.requestPeerLocation(alice.address);
  await reaches(asked).toMatchObject({ show: true });
  await alice.nuvra._acceptLocationRequest(shown(), { kind: 'fixed', durationMs: 7_200_000, periodLabel: '2 hours' });
  alice.nuvra._closeLocationRequestModal();
  await reaches(() => trackIn(bob).length).toBeGreaterThan(1);
  expect(notesIn(bob)).toContain('📍 alice started sharing live location');
});

test('whoever lets a question pass finds in the chat that it was asked', async () => {
  const { alice, bob } = await twoFriends();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  bob.nuvra._locationEngine.requestPeerLocation(alice.address);
  await reaches(() => alice.nuvra.state.locationRequestModal.show).toBe(true);
  vi.advanceTimersByTime(45_000);
  await reaches(() => notesIn(alice)).toEqual(['Location request by bob']);
  expect(alice.nuvra.state.locationRequestModal.show).toBe(false);
});

test('a second question waits until the first one is answered, and a stranger is not even heard', async () => {
  const town = await openTown();
  const alice = await atHome(town, 'alice');
  const bob = await atHome(town, 'bob');
  const carol = await atHome(town, 'carol');
  const mallory = await atHome(town, 'mallory');
  for (const asking of [bob, carol, mallory]) await befriend(asking, 'alice');
  for (const name of ['bob', 'carol'] as const) await befriend(alice, name);
  const dialogs = (): unknown[] => {
    const { locationRequestModal, meetingRequestModal } = alice.nuvra.state;
    return [locationRequestModal.fromUri, meetingRequestModal.fromUri];
  };
  alice.nuvra.selectChatContact(bob.address);
  await bob.nuvra.sendMeetingRequest(alice.address, {});
  await reaches(dialogs).toEqual([null, bob.address]);
  const request = (requestType: string): string =>
    JSON.stringify({ request_type: requestType, expires: Date.now() + 60_000 });
  for (const { address } of [mallory, carol])
    alice.nuvra._handleNuvraRequest(address, request('location'), { messageId: `from ${address}` });
  await reaches(() => alice.nuvra._locationEngine.waitingDialogs.size).toBe(1);
  expect(dialogs()).toEqual([null, bob.address]);
  alice.nuvra._closeMeetingRequestModal();
  await reaches(dialogs).toEqual([carol.address, null]);

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  alice.nuvra._closeLocationRequestModal();
  alice.nuvra._handleNuvraRequest(carol.address, request('location'), { messageId: 'again' });
  await reaches(dialogs).toEqual([carol.address, null]);
  vi.advanceTimersByTime(45_000);
  await reaches(dialogs).toEqual([null, null]);
  await reaches(() => alice.nuvra.lookupContact(carol.address)?.unread).toEqual(['again']);
});

test('a stranger who asks to meet is read with their address, whatever they call themselves', async () => {
  const town = await openTown();
  const alice = await atHome(town, 'alice');
  const mallory = await atHome(town, 'mallory');
  await say(mallory, alice.address, 'Shall we meet?');
  await reaches(() => alice.nuvra.lookupContact(mallory.address)?.name).toBe('Mallory');
  await mallory.nuvra.sendMeetingRequest(alice.address, {});
  alice.nuvra.selectChatContact(mallory.address);
  await reaches(() => document.body.textContent).toContain('location with Mallory (mallory@alpha.test) until you meet');
});

/** By a message of its own, whichever chat is open. */
const askToMeet = ({ nuvra }: Handset, sender: string, messageId: string): void =>
  nuvra._handleNuvraRequest(sender, JSON.stringify({ request_type: 'meeting', expires: Date.now() + 3_600_000 }), {
    messageId,
  });

test('who declines can do something else before the next question comes, and block whoever asks', async () => {
  const { alice, bob } = await twoFriends();
  const { nuvra } = alice;
  const isAsked = (): boolean => nuvra.state.meetingRequestModal.show;
  const ask = (messageId: string): void => askToMeet(alice, bob.address, messageId);
  const decline = async (requestId: string): Promise<void> => {
    await reaches(isAsked).toBe(true);
    void nuvra._rejectMeetingRequest({ fromUri: bob.address, requestId });
    nuvra._closeMeetingRequestModal();
  };
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  ask('m1');
  await decline('m1');
  ask('m2');
  await reaches(() => nuvra._locationEngine.waitingDialogs.size).toBe(1);
  vi.advanceTimersByTime(10_000);
  await decline('m2');
  ask('m3');
  await reaches(() => nuvra._locationEngine.waitingDialogs.size).toBe(1);
  await nuvra.saveContactByUser({ uri: bob.address, tags: ['blocked'] }, nuvra.lookupContact(bob.address));
  vi.advanceTimersByTime(10_000);
  await reaches(() => nuvra._locationEngine.waitingDialogs.size).toBe(0);
  expect(isAsked()).toBe(false);
});

test.each([
  ['taps on the notice of somebody else', ({ phone }: Handset) => phone.openLink('nuvra://message//carol@alpha.test')],
  [
    'answers somebody else in their chat',
    ({ nuvra }: Handset) =>
      void nuvra._promptMeetingRequest({ fromUri: 'carol@alpha.test', requestId: 'm2', expiresAt: null }),
  ],
])('who declines, and %s, reads at once what they ask, and only once', async (_, answer) => {
  const { alice, bob } = await twoFriends();
  const { nuvra } = alice;
  const asking = (): string | null => nuvra.state.meetingRequestModal.fromUri;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  askToMeet(alice, bob.address, 'm1');
  await reaches(asking).toBe(bob.address);
  await nuvra._rejectMeetingRequest({ fromUri: bob.address, requestId: 'm1' });
  askToMeet(alice, 'carol@alpha.test', 'm2');
  await reaches(() => nuvra._locationEngine.waitingDialogs.size).toBe(1);
  answer(alice);
  await expect.poll(asking, { timeout: 5000 }).toBe('carol@alpha.test');
  vi.advanceTimersByTime(10_000);
  nuvra._closeMeetingRequestModal(); // before the phone has a permission that it asks for
  await reaches(() => nuvra._locationEngine.waitingDialogs.size).toBe(0);
  expect(asking()).toBeNull();
});

test('all devices of a person agree on what they share', async () => {
  const { alice, bob, town } = await twoFriends();
  const tablet = await atHome(town, 'alice', { phone: 'tablet' });
  await befriend(tablet, 'bob');
  await openChat(tablet, bob);
  await share(alice);
  const rows = (): unknown => tablet.nuvra.state.shareRows;
  await reaches(rows).toMatchObject([{ uri: bob.address, type: 'share', owned: false }]);
  await reaches(() => trackIn(tablet).length).toBeGreaterThan(1);
  expect(placesIn(tablet)).toEqual(placesIn(alice));

  alice.nuvra._locationEngine.stopLocationSharing(bob.address);
  await reaches(rows).toEqual([]);
  const [first] = placesIn(alice);

  await share(alice);
  await share(tablet);
  await reaches(rows).toHaveLength(2);
  const { sessionId } = alice.nuvra.state.shareRows.find(({ owned }) => owned)!;
  alice.nuvra._locationEngine.sendLocationStopSignal(bob.address, first!, 'user'); // as the journal repeats it
  tablet.nuvra._locationEngine.stopLocationSharing(bob.address, { sessionId });
  await reaches(() => alice.nuvra.state.shareRows).toMatchObject([{ owned: false }]);
  await reaches(rows).toMatchObject([{ owned: true }]);
  expect(bob.nuvra.state.incomingLocationShareUris).toEqual({ [alice.address]: true });
});

test('another device shows what one shares, also after a restart, until that has been silent for 3 minutes', async () => {
  const { alice, bob, town } = await twoFriends();
  const tablet = await atHome(town, 'alice', { phone: 'tablet' });
  await befriend(tablet, 'bob');
  await openChat(tablet, bob);
  await share(alice);
  await reaches(() => trackIn(tablet).length).toBeGreaterThan(2);
  const beginning = (): string => new Date(trackIn(tablet)[0]!.timestamp!).toISOString();
  const start = beginning();
  alice.loseNetwork();
  stopClock();
  tablet.kill();
  await tablet.open();
  await tablet.registered();
  await openChat(tablet, bob);
  const rows = (): unknown => tablet.nuvra.state.shareRows;
  await reaches(rows).toMatchObject([{ uri: bob.address, owned: false }]);
  expect([placesIn(tablet), beginning()]).toEqual([placesIn(alice), start]);

  passTime(170_000);
  tablet.nuvra._mirrorInactivitySweep();
  expect(rows()).toHaveLength(1);
  passTime(20_000);
  tablet.nuvra._mirrorInactivitySweep();
  expect(rows()).toEqual([]);
  const decoy: LocationPayload = { action: 'location', messageId: 'meeting', value: HOME, privacyDeferred: true };
  tablet.nuvra._mirrorStampFromSelfEcho(bob.address, decoy);
  expect(tablet.nuvra.state.localOwnerCoordsByMid).not.toHaveProperty('meeting');
});

test('who was away finds the same chat as who was there', async () => {
  const { alice, bob, town } = await twoFriends();
  const away = await atHome(town, 'bob', { phone: 'tablet' });
  away.loseNetwork();
  await expect.poll(() => away.nuvra.state.registrationState).toBe('failed');
  await share(alice);
  await reaches(() => trackIn(bob).length).toBeGreaterThan(2);
  alice.nuvra._locationEngine.stopLocationSharing(bob.address);
  await reaches(() => trackIn(bob).at(-1)?.ended).toBe(true);
  await say(alice, bob.address, 'I am there');
  away.regainNetwork();
  await away.registered();
  away.nuvra.selectChatContact(alice.address);
  await reaches(() => notesIn(away).length).toBe(2);
  await reaches(() => trackIn(away)).toHaveLength(trackIn(bob).length);
  expect([placesIn(away), trackIn(away).at(-1)]).toMatchObject([placesIn(bob), { ended: true, endedReason: 'ended' }]);
  expect(away.nuvra.state.incomingLocationShareUris).toEqual({});
  await reaches(() => away.nuvra.state.contactMessages[0]?.text).toBe('I am there'); // below the note that she has stopped
});

test('who is asked during a call finds the question when they leave its screen, however long that takes', async () => {
  const { alice, bob } = await twoFriends();
  alice.nuvra.changeRoute('/call', 'back to call');
  bob.nuvra._locationEngine.requestPeerLocation(alice.address);
  await reaches(() => alice.nuvra._locationEngine.waitingDialogs.size).toBe(1);
  expect(alice.nuvra.state.locationRequestModal.show).toBe(false);
  alice.nuvra.changeRoute('/ready', 'back to home');
  await reaches(() => alice.nuvra.state.locationRequestModal).toMatchObject({ show: true, fromUri: bob.address });
});
