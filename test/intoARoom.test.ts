import { expect, test } from 'vitest';
import { METADATA } from '../src/foundation/contentTypes';
import { metadataMessage } from '../src/foundation/metadataMessage';
import type { Call } from '../src/nuvrartc/types';
import { befriend, type Handset, openTown, type Town } from './kit';
import { answer, canBeWoken, dial, isAtRest, ringsAt, talk } from './kit/calling';

const WAIT = { interval: 5 };
const ROOM = '107568082@conference.alpha.test';

async function inCall(media = { video: false }): Promise<{ town: Town; alice: Handset; bob: Handset }> {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  await befriend(alice, 'bob');
  await befriend(bob, 'alice');
  dial(alice, bob.address, media);
  await answer(bob);
  await talk(alice, bob);
  return { town, alice, bob };
}
const callOf = ({ nuvra }: Handset): Call => nuvra.state.currentCall as Call;
const asked = ({ nuvra }: Handset): string | null => nuvra.state.conferenceRequestModal.requestId;
const roomOf = ({ nuvra }: Handset): string | null =>
  nuvra.currentRoute === '/conference' ? nuvra.state.targetUri : null;

/** As the "+" on the call's screen does. */
function invite(by: Handset, whom: Handset, id: string, more: object = {}): void {
  const request = {
    action: 'conference_request',
    messageId: id,
    room: ROOM,
    uri: whom.address,
    expires: new Date(Date.now() + 60_000).toISOString(),
    requester: by.address,
    call_id: callOf(by)._callId,
    media: 'audio',
    ...more,
  };
  void by.nuvra.sendMessage(whom.address, metadataMessage(id, request), METADATA);
}

function accept(by: Handset): void {
  by.nuvra._acceptConferenceRequest();
  by.nuvra._closeConferenceRequestModal();
}

test('both arrive in the room as they were in the call, and no other device of theirs', async () => {
  const { town, alice, bob } = await inCall();
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  alice.nuvra.toggleMute(callOf(alice).id, true);
  invite(alice, bob, 'one');
  await expect.poll(() => asked(bob), WAIT).toBe('one');
  await expect.poll(() => alice.nuvra.pendingOutgoingConferenceRequests.size, WAIT).toBe(1);
  accept(bob);
  for (const phone of [alice, bob]) await expect.poll(() => roomOf(phone), WAIT).toBe(ROOM);
  expect([alice.nuvra.outgoingMedia, bob.nuvra.outgoingMedia]).toMatchObject([
    { muted: true, video: false },
    { muted: false, video: false },
  ]);
  expect([tablet.nuvra.currentRoute, tablet.nuvra.pendingOutgoingConferenceRequests.size]).toEqual(['/ready', 0]);
});

test('who has hung up goes nowhere, whatever the other side accepts', async () => {
  const { alice, bob } = await inCall();
  invite(alice, bob, 'one');
  await expect.poll(() => asked(bob), WAIT).toBe('one');
  await expect.poll(() => alice.nuvra.pendingOutgoingConferenceRequests.size, WAIT).toBe(1);
  alice.nuvra.hangupCall(callOf(alice).id, 'user_hangup_call');
  await isAtRest(alice);
  accept(bob);
  await expect.poll(() => roomOf(bob), WAIT).toBe(ROOM);
  expect(alice.nuvra.currentRoute).toBe('/ready');
  expect(alice.phone.view().inUse.microphone).toBe(false);
});

test('only the other side of the call can ask, for this call, and only once', async () => {
  const { town, alice, bob } = await inCall();
  const mallory = await town.signIn('mallory');
  const byMallory = { action: 'conference_request', messageId: 'm', room: ROOM, expires: Date.now() + 60_000 };
  void mallory.nuvra.sendMessage(bob.address, metadataMessage('m', byMallory), METADATA);
  invite(alice, bob, 'other call', { call_id: 'another' });
  invite(alice, bob, 'late', { expires: Date.now() - 1 });
  await expect.poll(() => bob.nuvra.handledConferenceRequestIds.size, WAIT).toBe(3);
  expect(asked(bob)).toBeNull();
  invite(alice, bob, 'old phone', { call_id: undefined });
  await expect.poll(() => asked(bob), WAIT).toBe('old phone');
  bob.nuvra._declineConferenceRequest();
  bob.nuvra._closeConferenceRequestModal();
  await expect.poll(() => alice.nuvra.pendingOutgoingConferenceRequests.size, WAIT).toBe(0);
  expect(callOf(alice).state).toBe('established');
});

test('whose camera went out because the other side wanted sound alone is not seen in the room either', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { permissions: 'granted' })];
  await befriend(bob, 'alice');
  await canBeWoken(bob);
  dial(alice, bob.address, { video: true });
  bob.phone.answerCall((await ringsAt(bob)).uuid, 'audio');
  await talk(alice, bob);
  await expect.poll(() => alice.phone.view().inUse.camera, WAIT).toBe(false);
  alice.nuvra.escalateToConference(['carol@alpha.test']);
  await expect.poll(() => alice.nuvra._visit?.conference.state, WAIT).toBe('established');
  expect([alice.nuvra._visit!.wantsCamera, alice.nuvra._visit!.camera?.enabled]).toEqual([false, false]);
});

test('whoever is not heard and not seen in a call stays so in the room to which they invite others', async () => {
  const { town, alice, bob } = await inCall({ video: true });
  const carol = await town.signIn('carol', { os: 'ios' });
  await expect.poll(() => callOf(alice).getLocalStreams()[0]?.getVideoTracks().length, WAIT).toBe(1);
  alice.nuvra.toggleMute(callOf(alice).id, true);
  callOf(alice).gate.let({ video: false });
  alice.nuvra.enterContactSelectModeAll([carol.address]);
  alice.nuvra.escalateToConference(['carol ', '']); // as typed
  await expect.poll(() => alice.nuvra.state.currentCall?.remoteIdentity.uri, WAIT).toMatch(/^\d{6}@conference/);
  const tracks = alice.nuvra.state.currentCall!.getLocalStreams()[0]!.getTracks();
  expect([alice.nuvra._isCallMuted(), tracks.filter(({ enabled }) => enabled).map(({ kind }) => kind)]).toEqual([
    true,
    [],
  ]);
  for (const invited of [bob, carol]) await ringsAt(invited, 'Conference room');
  expect(alice.nuvra.state.contactSelectMode).toBe(false);
});
