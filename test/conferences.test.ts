import { expect, test } from 'vitest';
import type { ConferenceCall } from '../src/nuvrartc/types';
import { type Handset, type Name, openTown } from './kit';
import { answer, dial, isAtRest, talk } from './kit/calling';

const TEA = 'tea@conference.alpha.test';

const conferenceOf = ({ nuvra }: Handset): ConferenceCall | null => nuvra.state.currentCall as ConferenceCall | null;

/** Whose sound and picture arrive. */
const peopleAt = (handset: Handset): string[] =>
  (conferenceOf(handset)?.participants ?? [])
    .filter(({ state }) => state === 'established')
    .map(({ identity }) => identity.uri.split('@')[0]!)
    .sort();

const meets = (handset: Handset, ...names: Name[]): Promise<void> =>
  expect.poll(() => peopleAt(handset)).toEqual([...names].sort()) as unknown as Promise<void>;

/** By sound alone. */
const enter = ({ nuvra }: Handset, room = TEA, participants: string[] = []): void =>
  void nuvra.callKeepStartConference(room, { audio: true, video: false, participants });

const leave = ({ nuvra }: Handset): void =>
  nuvra.hangupCall(nuvra.state.currentCall!.id, 'user_hangup_conference_confirmed');

test('people meet in a room, also while somebody reads at home, and one who goes is gone for all', async () => {
  const town = await openTown();
  const [alice, bob, carol] = [await town.signIn('alice'), await town.signIn('bob'), await town.signIn('carol')];
  enter(alice, 'tea');
  enter(bob);
  await meets(alice, 'bob');
  await meets(bob, 'alice');
  alice.nuvra.goBackToHomeFromConference();
  enter(carol);
  await meets(alice, 'bob', 'carol');
  const { id } = conferenceOf(bob)!;
  leave(bob);
  await meets(alice, 'carol');
  await isAtRest(bob);
  await expect.poll(() => bob.nuvra.state.myInvitedParties['tea']?.length).toBe(2);
  await bob.nuvra.refreshAccountInfo({ force: true });
  await expect.poll(() => bob.nuvra._serverCallHistoryCache).toBe(id);
});

test('whoever accepts an invitation leaves the call, and later copies of it change nothing', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', { os: 'ios' }), await town.signIn('bob')];
  const carol = await town.signIn('carol', { os: 'ios' });
  dial(carol, alice.address);
  await answer(alice);
  await talk(carol, alice);

  enter(bob, TEA, [carol.address]);
  await expect.poll(() => carol.phone.view().calls.length).toBe(2);
  const [id] = [...carol.nuvra.callKeeper!._incoming_conferences.keys()];
  carol.phone.answerCall(id!);
  await meets(carol, 'bob');
  await isAtRest(alice);
  const { state } = carol.nuvra;
  expect([state.currentCall!.id, carol.nuvra.currentRoute]).toEqual([id, '/conference']);
  expect(state.localMedia!.getVideoTracks().map(({ enabled }) => enabled)).toEqual([false]);

  carol.nuvra.incomingConference(id!, TEA, bob.address, 'Bob', { audio: true, video: true }, 'push');
  carol.nuvra.incomingConference('another', TEA, bob.address, 'Bob', { audio: true, video: true }, 'push');
  expect(carol.nuvra.callKeeper!._incoming_conferences.size).toBe(0);
  expect(carol.phone.view().calls.map(({ uuid }) => uuid.toLowerCase())).toEqual([id]);
  leave(carol);
  await isAtRest(carol);
});

test('who goes back before the room is joined closes the chat first, then everything', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  enter(alice);
  await expect.poll(() => alice.phone.view().inUse.microphone).toBe(true);
  alice.nuvra.selectChatContact('echo@alpha.test');
  alice.nuvra.backPressed();
  expect([alice.nuvra.currentRoute, alice.nuvra.state.selectedContact]).toEqual(['/conference', null]);
  alice.nuvra.backPressed();
  await isAtRest(alice);
  expect(await town.server.controls.roomReport(TEA)).toEqual([]);
});

test('nobody rings whom the user does not want to hear now', async () => {
  const town = await openTown();
  const [alice, carol] = [await town.signIn('alice'), await town.signIn('carol', { os: 'ios' })];
  await carol.nuvra.toggleDnd();
  enter(alice, TEA, [carol.address]);
  await expect
    .poll(async () => JSON.stringify(await town.server.controls.relayLog()))
    .toContain('"participant":"carol@alpha.test","state":"progress"');
  await carol.nuvra.state.connection!.ping(20_000); // all that was sent to her before is there
  expect(carol.phone.view().calls).toEqual([]);
});

test('a telephone that is chosen before a room is entered is dialled as the server wants it, and nobody else is', async () => {
  const alice = await (await openTown()).signIn('alice');
  const others = ['+31612345678@beta.test', 'bob@alpha.test'];
  enter(alice, TEA, ['+31612345678', '0031612345678@alpha.test', ...others]);
  expect(alice.nuvra.state.participantsToInvite).toEqual(['0031612345678@alpha.test', ...others]);
});
