import { expect, test } from 'vitest';
import { showsCamera } from '../src/calls/callKinds';
import type { ConferenceCall } from '../src/nuvrartc/types';
import { befriend, type Handset, openTown } from './kit';
import { canBeWoken, isAtRest } from './kit/calling';
import { addressOf, PASSWORD } from './kit/people';

const TEA = 'tea@conference.alpha.test';
const WAIT = { interval: 5 };
const allowed = { permissions: 'granted' } as const;

const enter = ({ nuvra }: Handset, participants: Handset[] = []): void =>
  void nuvra.callKeepStartConference(TEA, {
    audio: true,
    video: false,
    participants: participants.map(({ address }) => address),
  });

const conferenceOf = ({ nuvra }: Handset): ConferenceCall | null => nuvra.state.currentCall as ConferenceCall | null;
const hears = (handset: Handset, people: number): Promise<void> =>
  expect
    .poll(() => conferenceOf(handset)?.participants.filter(({ state }) => state === 'established').length, WAIT)
    .toBe(people) as unknown as Promise<void>;
/** By a silent notice alone. */
const isTold = ({ phone }: Handset): Promise<void> =>
  expect
    .poll(() => phone.view().notifications.map(({ isSilent }) => isSilent), WAIT)
    .toEqual([true]) as unknown as Promise<void>;
const cards = ({ phone }: Handset): string[] => phone.view().calls.map(({ state }) => state);

test.each(['android', 'ios'] as const)('an invitation reaches a closed app on %s', async (os) => {
  const town = await openTown();
  const alice = await town.signIn('alice', allowed);
  const carol = await town.signIn('carol', { ...allowed, os });
  await befriend(carol, 'alice');
  await canBeWoken(carol);
  carol.close();
  enter(alice, [carol]);
  await expect.poll(() => cards(carol), WAIT).toEqual(['ringing']);
  carol.phone.answerCall(carol.phone.view().calls[0]!.uuid);
  await carol.opens();
  await hears(carol, 1);
  await hears(alice, 1);
  expect(showsCamera(conferenceOf(carol)!)).toBe(false); // nobody is seen unasked
  expect(cards(carol)).toEqual(['active']);
  carol.nuvra.hangupCall(conferenceOf(carol)!.id, 'user_hangup_conference_confirmed');
  await isAtRest(carol);
});

test.each(['android', 'ios'] as const)(
  'whoever mutes on the card while the room opens is not heard (%s)',
  async (os) => {
    const town = await openTown();
    const alice = await town.signIn('alice', allowed);
    const carol = await town.signIn('carol', { ...allowed, os });
    await befriend(carol, 'alice');
    await canBeWoken(carol);
    enter(alice, [carol]);
    await expect.poll(() => cards(carol), WAIT).toEqual(['ringing']);
    const { uuid } = carol.phone.view().calls[0]!;
    carol.phone.answerCall(uuid);
    await expect.poll(() => carol.nuvra.state.localMedia, WAIT).not.toBeNull();
    carol.phone.muteCall(uuid, true);
    await hears(carol, 1);
    const [microphone] = conferenceOf(carol)!.getLocalStreams()[0]!.getAudioTracks();
    expect([carol.nuvra._isCallMuted(), microphone!.enabled]).toEqual([true, false]);
  },
);

test('two people who invite each other meet, and no phone rings on', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', { ...allowed, os: 'ios' }), await town.signIn('bob', allowed)];
  enter(alice, [bob]);
  enter(bob, [alice]);
  await hears(alice, 1);
  await hears(bob, 1);
  for (const each of [alice, bob]) await expect.poll(() => cards(each), WAIT).toEqual(['active']);
});

test.each(['android', 'ios'] as const)('an invitation on %s is silent at once when its account leaves', async (os) => {
  const town = await openTown();
  const alice = await town.signIn('alice', allowed);
  const bob = await town.signIn('bob', { ...allowed, os });
  await canBeWoken(bob);
  enter(alice, [bob]);
  await expect.poll(() => cards(bob), WAIT).toEqual(['ringing']);
  const { uuid } = bob.phone.view().calls[0]!;
  await bob.nuvra.switchAccount(addressOf('carol'), PASSWORD);
  await bob.registered();
  expect(bob.phone.view()).toMatchObject({ calls: [], callTone: null });
  expect(bob.nuvra.callKeeper!.isDecided(uuid)).toBe(false); // it was not refused either: bob may come back to it
});

test('a muted room rings on no phone, whether the app is open or not', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', allowed), await town.signIn('bob', allowed)];
  await befriend(bob, 'alice');
  await bob.nuvra.saveConference(TEA, [], 'Tea', true);
  enter(alice, [bob]);
  await hears(alice, 0);
  await isTold(bob);
  expect(cards(bob)).toEqual([]);
  conferenceOf(alice)!.removeParticipants([bob.address]);
  await canBeWoken(bob);
  for (const { id } of bob.phone.view().notifications) bob.phone.dismissNotification(id);
  bob.close();
  conferenceOf(alice)!.inviteParticipants([bob.address]);
  await isTold(bob);
  expect(cards(bob)).toEqual([]);
});
