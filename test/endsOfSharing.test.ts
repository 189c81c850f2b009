import { expect, test, vi } from 'vitest';
import type { MeetingRequestOptions } from '../src/location/meetingRequests';
import { befriend, type Handset, say } from './kit';
import { atHome, HOME, notesIn, north, placesIn, reaches, share, trackIn, twoFriends, walkTo } from './places';

const START_ANYWAY = 1;
const TO_SETTINGS = 2;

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

test('what waits for a permission is listed, and never begins once it was stopped', async () => {
  const { alice, bob } = await twoFriends();
  alice.phone.setPermission('location-always', 'denied');
  const { _locationEngine: engine } = alice.nuvra;
  for (const minutes of [60, 120]) {
    const starting = engine.startLocationSharing(bob.address, minutes * 60_000, `${minutes} minutes`);
    alice.phone.answer(await alice.phone.whenAsked('alert'), TO_SETTINGS);
    expect(await starting).toBeNull();
  }
  expect(rowsOf(alice)).toMatchObject([{ uri: bob.address, type: 'share', kind: null }]);
  engine.stopLocationSharing(bob.address);
  alice.phone.setPermission('location-always', 'granted');
  alice.phone.openApp();
  await say(alice, bob.address, 'not today');
  await reaches(() => bob.nuvra.state.contactMessages[0]?.text).toBe('not today');
  expect([rowsOf(alice), placesIn(bob), notesIn(bob)]).toEqual([[], [], []]);
});

test('two who ask each other at the same time are one meeting', async () => {
  const { alice, bob } = await twoFriends();
  await Promise.all([alice.nuvra.sendMeetingRequest(bob.address, {}), bob.nuvra.sendMeetingRequest(alice.address, {})]);
  const kinds = (): unknown[] => [alice, bob].map(({ nuvra }) => nuvra.state.shareRows.map(({ kind }) => kind));
  await reaches(() => kinds().flat()).toEqual(['meetingRequest']);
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
  await tablet.nuvra.deleteMessages(bob.address, true, { incoming: true, outgoing: true });
  const deletedAt = Date.now();
  const lastAt = (): number => new Date(trackIn(alice).at(-1)!.timestamp!).getTime();
  await reaches(() => lastAt() - deletedAt).toBeGreaterThan(1000);
  alice.regainNetwork();
  await reaches(() => rowsOf(alice)).toMatchObject([{ uri: carol.address }]);
  await reaches(() => notesIn(bob).at(-1)).toBe('📍 alice stopped sharing live location');
});

test('a share that ends leaves what is unread as it is', async () => {
  const { alice, bob } = await twoFriends();
  await share(alice);
  alice.nuvra.selectContact(null);
  await say(bob, alice.address, 'hello', 'hello');
  const row = (): unknown => alice.nuvra.lookupContact(bob.address);
  await reaches(row).toMatchObject({ unread: ['hello'], direction: 'incoming' });
  alice.nuvra._locationEngine.stopLocationSharing(bob.address);
  await reaches(() => notesIn(bob).at(-1)).toBe('📍 alice stopped sharing live location');
  expect(row()).toMatchObject({ unread: ['hello'], direction: 'incoming' });
});

test('a place that is found after the sign-out goes to nobody', async () => {
  const { alice, bob } = await twoFriends();
  alice.phone.loseSatellites(true);
  const sharing = alice.nuvra._locationEngine.shareLocationOnce(bob.address);
  await reaches(() => notesIn(alice)).toEqual(['📍 Location will be shared as soon as it is acquired…']);
  const sendMessage = vi.spyOn(alice.nuvra, 'sendMessage');
  alice.nuvra.logout();
  await reaches(() => alice.nuvra.state.accountId).toBe('');
  alice.phone.loseSatellites(false);
  await sharing;
  expect(sendMessage).not.toHaveBeenCalled();
});
