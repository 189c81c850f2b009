import { expect, test } from 'vitest';
import type { ConferenceCall } from '../src/nuvrartc/types';
import { type Handset, type Name, openTown } from './kit';

const TEA = 'tea@conference.alpha.test';
const WAIT = { interval: 20 };

const conferenceOf = ({ nuvra }: Handset): ConferenceCall | null => nuvra.state.currentCall as ConferenceCall | null;

/** Whose sound and picture arrive. */
const peopleAt = (handset: Handset): string[] =>
  (conferenceOf(handset)?.participants ?? [])
    .filter(({ state }) => state === 'established')
    .map(({ identity }) => identity.uri.split('@')[0]!)
    .sort();

const meets = (handset: Handset, ...names: Name[]): Promise<void> =>
  expect.poll(() => peopleAt(handset), WAIT).toEqual([...names].sort());

test('people meet in a room, also while somebody reads at home, and one who goes is gone for all', async () => {
  const town = await openTown();
  const [alice, bob, carol] = [await town.signIn('alice'), await town.signIn('bob'), await town.signIn('carol')];
  void alice.nuvra.callKeepStartConference('tea', { audio: true, video: false });
  await bob.nuvra.callKeepStartConference(TEA, { audio: true, video: false });
  await meets(alice, 'bob');
  await meets(bob, 'alice');
  alice.nuvra.goBackToHomeFromConference();
  void carol.nuvra.callKeepStartConference(TEA, { audio: true, video: false });
  await meets(alice, 'bob', 'carol');
  bob.nuvra.hangupCall(conferenceOf(bob)!.id, 'user_hangup_conference_confirmed');
  await meets(alice, 'carol');
  expect(bob.nuvra.currentRoute).toBe('/ready');
  await expect.poll(() => bob.nuvra.state.myInvitedParties['tea']?.length).toBe(2);
});
