import { expect, test } from 'vitest';
import { befriend, type Handset, openTown, type Town } from './kit';
import { answer, dial, endCard, isAtRest, ringsAt, talk } from './kit/calling';

async function aliceAndBob(): Promise<{ town: Town; alice: Handset; bob: Handset }> {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  await befriend(alice, 'bob');
  return { town, alice, bob };
}

test('two people call each other, talk, and are home again afterwards', async () => {
  const { alice, bob } = await aliceAndBob();
  dial(alice, bob.address);
  await answer(bob);
  await talk(alice, bob);
  alice.nuvra.hangupCall(alice.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(alice, bob);
});
