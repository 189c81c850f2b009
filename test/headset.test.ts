import { expect, test } from 'vitest';
import { addressOf, type Handset, type Name, openTown, PASSWORD } from './kit';
import { dial, isAtRest, refuse, ringsAt } from './kit/calling';
import { passTime, stopClock } from './kit/clock';

/** By then a phone has called whom its owner wanted while they were signing in. */
const wouldHaveCalled = (): Promise<void> => new Promise((late) => setTimeout(late, 1700));

async function signInAs(who: Name, { nuvra }: Handset): Promise<void> {
  await nuvra.handleSignIn(addressOf(who), PASSWORD);
  await expect
    .poll(() => [nuvra.state.accountId, nuvra.state.registrationState])
    .toEqual([addressOf(who), 'registered']);
}

/** Alice has called bob a moment ago. */
async function aliceWhoCalledBob(): Promise<{ alice: Handset; bob: Handset }> {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  dial(alice, bob.address);
  await refuse(bob);
  await isAtRest(bob);
  alice.nuvra.changeRoute('/ready', 'user_hangup_call');
  await isAtRest(alice);
  return { alice, bob };
}

test.each([
  ['on the sign-in form', false],
  ['to start the app, which shows the sign-in form', true],
])("whoever presses the headset's button %s calls nobody, whoever signs in next", async (_, starts) => {
  const { alice, bob } = await aliceWhoCalledBob();
  alice.nuvra.logout();
  await alice.shows('Sign in to continue');
  if (starts) alice.close();
  alice.phone.pressHeadset(); // as for music
  await alice.opens();
  await alice.shows('Sign in to continue');
  await signInAs('alice', alice);
  await wouldHaveCalled();
  expect(alice.nuvra._idOnScreen()).toBeNull();

  alice.phone.pressHeadset();
  await refuse(bob, 'Alice');
  await isAtRest(bob);
  alice.nuvra.logout();
  await signInAs('carol', alice);
  alice.phone.pressHeadset(); // she has called nobody yet
  await alice.shows('No recent call to redial');
});

test.each([
  ['a minute later it calls', 60_000, true],
  ['three minutes later nobody expects it to', 180_000, false],
])("the headset's button waits for the network: %s", async (_, ms, calls) => {
  const { alice, bob } = await aliceWhoCalledBob();
  stopClock();
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
  alice.phone.pressHeadset();
  passTime(ms);
  alice.regainNetwork();
  await alice.registered();
  if (calls) return void (await ringsAt(bob));
  await wouldHaveCalled();
  expect(alice.nuvra._idOnScreen()).toBeNull();
});

test("the headset's button starts the app, and the last person is called", async () => {
  const { alice, bob } = await aliceWhoCalledBob();
  alice.close();
  alice.phone.pressHeadset();
  await ringsAt(bob, 'Alice');
});
