import { expect, test } from 'vitest';

import type { ZrtpSession } from '../src/media_security/ZrtpSession';
import type { Call } from '../src/nuvrartc/types';
import { befriend, type Handset, openTown, type Town } from './kit';
import { answer, dial, isAtRest, talk } from './kit/calling';

const WAIT = { interval: 5, timeout: 10_000 };

async function aliceAndBob(mode = 'zrtp_optional'): Promise<{ town: Town; alice: Handset; bob: Handset }> {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', { os: 'ios' }), await town.signIn('bob', { os: 'ios' })];
  await befriend(alice, 'bob');
  await befriend(bob, 'alice');
  for (const { nuvra } of [alice, bob]) await nuvra.setAccountSetting('rtp.encryptionMode', mode);
  return { town, alice, bob };
}

const callOf = ({ nuvra }: Handset): Call => nuvra.state.currentCall as Call;
const sessionOf = ({ nuvra }: Handset): ZrtpSession => nuvra.getZrtpSession(callOf({ nuvra } as Handset))!;

async function call(by: Handset, other: Handset, options?: { video?: boolean }): Promise<void> {
  dial(by, other.address, options);
  await answer(other);
  await talk(by, other);
}

/** Both phones have opened what the other one seals. */
async function isSealed(...phones: Handset[]): Promise<void> {
  for (const each of phones)
    await expect.poll(() => each.nuvra.getZrtpSession(callOf(each))?.state, WAIT).toBe('key-active');
}

async function hangUp(by: Handset, other: Handset): Promise<void> {
  by.nuvra.hangupCall(callOf(by).id, 'user_hangup_call');
  await isAtRest(by, other);
}

test('two phones agree on keys by themselves, and know each other once both people have compared', async () => {
  const { alice, bob } = await aliceAndBob();
  await call(alice, bob);
  await isSealed(alice, bob);
  const first = sessionOf(alice).sas!;
  expect(first.chars).toMatch(/^[A-Z2-7]{4}$/);
  expect(sessionOf(bob).sas).toEqual(first);
  for (const each of [alice, bob]) {
    expect(sessionOf(each)).toMatchObject({ continuityState: 'first-time', encryptedKinds: ['audio'] });
    sessionOf(each).confirmSasAndSeedRs1();
  }
  await hangUp(alice, bob);

  await call(bob, alice);
  await isSealed(alice, bob);
  expect(sessionOf(alice).sas).toEqual(sessionOf(bob).sas);
  expect(sessionOf(alice).sas).not.toEqual(first);
  for (const each of [alice, bob]) expect(sessionOf(each).continuityState).toBe('verified');
});
