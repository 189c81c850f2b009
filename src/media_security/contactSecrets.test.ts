import { expect, test } from 'vitest';
import { offlineAccount } from '../../test/offlineAccount';
import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';

const BOB = 'bob@alpha.test';
const SECRET = 'AB'.repeat(32);
const kept = SECRET.toLowerCase();

/** Bob, whom the running call holds in a record of its own. */
async function inCallWithBob(): Promise<{ nuvra: Nuvra; record(): unknown; callsRecord(): unknown }> {
  const { nuvra } = await offlineAccount();
  await nuvra.loadNuvraContacts('test');
  const bob = nuvra.newContact(BOB, 'Bob') as Contact;
  bob.publicKey = 'key of bob';
  await nuvra.saveNuvraContact(BOB, bob, 'addContact');
  nuvra.setState({ callContact: { ...bob } });
  return {
    nuvra,
    record: () => nuvra.lookupContact(BOB)!.localProperties?.zrtp,
    callsRecord: () => nuvra.state.callContact!.localProperties?.zrtp,
  };
}

test('secrets are kept by device, and forgotten one by one', async () => {
  const { callsRecord, nuvra, record } = await inCallWithBob();
  for (const broken of ['', SECRET.slice(1), SECRET.replace('A', 'x')])
    await nuvra._persistZrtpRs1(BOB, 'd1', broken, null);
  expect(record()).toBeUndefined();
  await nuvra._persistZrtpRs1(BOB, 'd1', SECRET, 'verified');
  await nuvra._persistZrtpRs1(BOB, '__proto__', SECRET, 'verified');
  await nuvra._persistZrtpRs1(BOB, null, SECRET, null);
  expect(record()).toMatchObject({ rs1_hex: kept, devices: { d1: { rs1_hex: kept } } });
  expect(callsRecord()).toEqual(record());

  await nuvra._clearZrtpRs1(BOB, '__proto__');
  expect(record()).toMatchObject({ rs1_hex: kept, devices: { d1: { rs1_hex: kept } } });
  await nuvra._clearZrtpRs1(BOB, 'another');
  expect(record()).toEqual({ devices: { d1: { rs1_hex: kept, rotatedAt: expect.any(Number) } } });
  await nuvra._clearZrtpRs1(BOB, 'd1');
  expect(record()).toEqual({ devices: {} });
  expect(callsRecord()).toEqual(record());
});

test('a comparison keeps all secrets, and a reset forgets everything, also in the app that starts again', async () => {
  const { callsRecord, nuvra, record } = await inCallWithBob();
  await nuvra._persistZrtpRs1(BOB, 'd1', SECRET, null);
  await nuvra.markZrtpVerified(BOB, 'ABCD', '🐶🐱🐭🐘', 'key of bob');
  const confirmed = {
    lastSas: 'ABCD',
    lastEmojis: '🐶🐱🐭🐘',
    publicKey: 'key of bob',
    devices: { d1: { rs1_hex: kept } },
  };
  expect(record()).toMatchObject(confirmed);
  expect(callsRecord()).toEqual(record());
  const stored = async (): Promise<{ zrtp?: unknown }> => {
    const { rows } = await nuvra.ExecuteQuery('select local_properties from contacts where uri = ?', [BOB]);
    return JSON.parse(String(rows.item(0)['local_properties'])) as { zrtp?: unknown };
  };
  expect((await stored()).zrtp).toMatchObject(confirmed);
  await nuvra.resetContactZrtp(BOB);
  expect([record(), callsRecord(), (await stored()).zrtp]).toEqual([undefined, undefined, undefined]);
});

test('a comparison makes only that key known with which the other side has signed', async () => {
  const { nuvra, record } = await inCallWithBob();
  const knownAfter = async (provenKey: string | null): Promise<unknown> => {
    await nuvra.markZrtpVerified(BOB, 'ABCD', '🐶🐱🐭🐘', provenKey);
    return (record() as { publicKey: unknown }).publicKey;
  };
  expect(await knownAfter(null)).toBeNull();
  expect(await knownAfter('another key')).toBeNull();
  expect(await knownAfter('key of bob')).toBe('key of bob');
  expect(await knownAfter(null)).toBe('key of bob');
});
