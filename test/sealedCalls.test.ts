import { expect, test, vi } from 'vitest';

import type { ZrtpSession } from '../src/media_security/ZrtpSession';
import type { Call } from '../src/nuvrartc/types';
import { befriend, type Handset, openTown, type Town } from './kit';
import { answer, dial, isAtRest, ringsAt, talk } from './kit/calling';

const WAIT = { interval: 5 };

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

/** As both do who have read the same signs to each other. */
async function compare(...phones: Handset[]): Promise<void> {
  const [one, other] = phones.map((each) => sessionOf(each).sas);
  expect(one).toEqual(other);
  for (const each of phones) {
    const session = sessionOf(each);
    session.confirmSasAndSeedRs1();
    const { chars, emojis } = session.sas!;
    await each.nuvra.markZrtpVerified(callOf(each).remoteIdentity.uri, chars, emojis, session.provenKey);
  }
}

/** On the other one's card. */
async function wantFor({ nuvra }: Handset, other: Handset, encryptionMode: string): Promise<void> {
  const contact = nuvra.lookupContact(other.address)!;
  contact.localProperties = { ...contact.localProperties, encryptionMode };
  await nuvra.saveNuvraContact(contact.uri, contact, 'videoCallPrefs');
}

test('the first call from a phone that has no key of the other side yet is sealed as well', async () => {
  const { alice, bob } = await aliceAndBob('zrtp_mandatory');
  for (const [each, other] of [
    [alice, bob],
    [bob, alice],
  ] as const)
    await each.nuvra.deletePublicKey(other.address);
  await call(alice, bob);
  await isSealed(alice, bob);
});

test('two phones agree on keys by themselves, and know each other once both people have compared', async () => {
  const { alice, bob } = await aliceAndBob();
  await call(alice, bob);
  await isSealed(alice, bob);
  const first = sessionOf(alice).sas!;
  expect(first.chars).toMatch(/^[A-Z2-7]{4}$/);
  expect(sessionOf(bob).sas).toEqual(first);
  for (const each of [alice, bob])
    expect(sessionOf(each)).toMatchObject({ continuityState: 'first-time', encryptedKinds: ['audio'] });
  await compare(alice, bob);
  await hangUp(alice, bob);

  await call(bob, alice);
  await isSealed(alice, bob);
  expect(sessionOf(alice).sas).toEqual(sessionOf(bob).sas);
  expect(sessionOf(alice).sas).not.toEqual(first);
  for (const each of [alice, bob]) expect(sessionOf(each).continuityState).toBe('verified');
});

test('nothing looks after the keys of a call any more whose user has signed out', async () => {
  const { alice, bob } = await aliceAndBob();
  await call(alice, bob);
  await isSealed(alice, bob);
  const end = vi.spyOn(sessionOf(alice), 'destroy');
  alice.nuvra.logout();
  await expect.poll(() => end.mock.calls.length, WAIT).toBeGreaterThan(0);
});

test('each call keeps the way in which its two people want it sealed, whatever they look at meanwhile', async () => {
  const { alice, bob } = await aliceAndBob('sdes');
  await wantFor(alice, bob, 'zrtp_mandatory');
  await wantFor(bob, alice, 'zrtp_optional');
  dial(alice, bob.address, { video: true });
  await ringsAt(bob);
  alice.nuvra.goBackToHomeFromCall();
  await answer(bob);
  await isSealed(alice, bob);
  alice.nuvra.goBackToCall();
  await alice.shows('🔒 zRTP encrypted');
  expect(callOf(alice)._encryptionMode).toBe('zrtp_mandatory');
});

/** A relay in between lets none of these through. */
const KEYS = 'application/nuvra-zrtp-negotiation';
const FAILED = 'End-to-end encryption failed';

test('keys that come twice, late or from somebody else keep nobody from being sealed', async () => {
  const { alice, bob, town } = await aliceAndBob();
  const { controls } = town.server;
  await controls.disturbMessages({ what: 'repeat', contentType: KEYS });
  await controls.disturbMessages({ what: { delayMs: 50 }, sender: bob.address, contentType: KEYS });
  dial(alice, bob.address);
  await answer(bob);
  const { _callId } = callOf(alice);
  const probe = { v: 3, type: 'probe', call_id: _callId, ephem_pub_hex: 'ab'.repeat(32), device_id: 'thief' };
  for (const type of ['probe', 'accept', 'sender_ready'])
    for (const { address } of [alice, bob])
      await controls.injectMessage({
        sender: 'mallory@alpha.test',
        receiver: address,
        contentType: KEYS,
        content: JSON.stringify({ ...probe, type }),
      });
  await talk(alice, bob);
  await isSealed(alice, bob);
  expect(sessionOf(alice).sas).toEqual(sessionOf(bob).sas);
  for (const each of [alice, bob]) expect(sessionOf(each).peerDeviceId).not.toBe('thief');
});

test('a key message of the last call that comes while the next one rings leaves that one sealed', async () => {
  const { alice, bob, town } = await aliceAndBob();
  dial(alice, bob.address);
  await ringsAt(bob);
  const late = { v: 3, type: 'sender_ready', call_id: 'the last one' };
  const handOver = vi.spyOn(alice.nuvra, 'dispatchIncomingZrtp');
  await town.server.controls.injectMessage({
    sender: bob.address,
    receiver: alice.address,
    contentType: KEYS,
    content: JSON.stringify(late),
  });
  await expect.poll(() => handOver.mock.calls.length, WAIT).toBe(1);
  await answer(bob);
  await talk(alice, bob);
  await isSealed(alice, bob);
});

test('who insists on keys is asked when there are none, whatever they read, and may go on talking', async () => {
  const { alice, bob, town } = await aliceAndBob();
  await wantFor(alice, bob, 'zrtp_mandatory');
  await town.server.controls.disturbMessages({ what: 'drop', sender: bob.address, contentType: KEYS });
  await call(alice, bob);
  alice.nuvra.goBackToHomeFromCall();
  await expect.poll(() => alice.text(), WAIT).toContain(FAILED);
  expect(bob.text()).not.toContain(FAILED);
  const buttons = Array.from(document.querySelectorAll<HTMLElement>('[role="alert"] [role="button"]'));
  buttons.find(({ textContent }) => textContent === 'Continue')!.click();
  await expect.poll(() => alice.text(), WAIT).not.toContain(FAILED);
  await talk(alice, bob);
  callOf(alice).terminate();
  await isAtRest(alice, bob);
});

test('who insists on keys hears it also when somebody calls who has none', async () => {
  const { alice, bob } = await aliceAndBob();
  await wantFor(alice, bob, 'zrtp_mandatory');
  await bob.nuvra.setAccountSetting('rtp.encryptionMode', 'sdes');
  await call(bob, alice);
  await expect.poll(() => alice.text(), WAIT).toContain(FAILED);
  expect(bob.text()).not.toContain(FAILED);
});

test('a link does not tell whose it is, whatever key messages come by it', async () => {
  const { town, bob } = await aliceAndBob();
  const { links } = await bob.nuvra.callLinks('create', { name: 'Plumber', expires: Date.now() + 3_600_000 });
  for (const name of ['carol', 'mallory'] as const) {
    const caller = await town.signIn(name, { os: 'ios' });
    dial(caller, `${String(links[0]!.token)}@anonymous.invalid`);
    await answer(bob);
    await talk(caller, bob);
    const heard: string[] = [];
    callOf(caller).on('incomingMessage', ({ contentType }) => heard.push(contentType));
    const taken = vi.spyOn(bob.nuvra, 'dispatchIncomingZrtp');
    const probe = { v: 3, type: 'probe', call_id: callOf(caller)._callId, ephem_pub_hex: 'ab'.repeat(32) };
    callOf(caller).sendMessage(JSON.stringify({ ...probe, suites: ['AES-128-GCM'], device_id: 'thief' }), KEYS);
    await expect.poll(() => taken.mock.calls, WAIT).toHaveLength(1);
    taken.mockRestore();
    await new Promise((late) => setTimeout(late, 300)); // time for an answer
    expect([Boolean(bob.nuvra.getZrtpSession(callOf(bob))), heard.includes(KEYS)]).toEqual([false, false]);
    await talk(caller, bob);
    await hangUp(caller, bob);
  }
});

test('a key that nobody has signed makes nobody known', async () => {
  const { alice, bob, town } = await aliceAndBob();
  await call(alice, bob);
  await isSealed(alice, bob);
  await compare(alice, bob);
  await bob.nuvra.resetContactZrtp(alice.address);
  await hangUp(alice, bob);

  await call(alice, bob);
  await isSealed(alice, bob);
  await expect.poll(() => alice.text(), WAIT).toContain('🔒 zRTP encrypted');
  expect(alice.text()).not.toContain('Tap to verify');
  await bob.shows('Tap to verify');
  await hangUp(alice, bob);

  await town.server.controls.stripSignatures();
  await call(alice, bob);
  await isSealed(alice, bob);
  await alice.shows('Tap to verify');
  await talk(alice, bob);
});

test('another phone than the known one raises the alarm, until both people have compared again', async () => {
  const { alice, bob } = await aliceAndBob();
  await call(alice, bob);
  await isSealed(alice, bob);
  await compare(alice, bob);
  await hangUp(alice, bob);
  await alice.nuvra._persistZrtpRs1(bob.address, bob.platform.device.deviceId, 'ab'.repeat(32), null);

  await call(alice, bob);
  for (const each of [alice, bob]) await each.shows('⚠ SAS changed');
  for (const each of [alice, bob]) sessionOf(each).clearRs1(); // "I understand"
  await compare(alice, bob);
  await hangUp(alice, bob);

  await call(alice, bob);
  await isSealed(alice, bob);
  for (const each of [alice, bob]) expect(sessionOf(each).continuityState).toBe('verified');
});
