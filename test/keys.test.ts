import { expect, test } from 'vitest';
import { pgpEngine } from '../phone/run/pgpEngine';
import type { AppState } from '../src/core/state';
import { rowsOf } from '../src/foundation/database';
import type { Value } from '../src/platform/database';
import { addressOf, befriend, type Handset, openTown, PASSWORD, say, type Town, written } from './kit';
import { keysOf } from './kit/people';

const ALICE = addressOf('alice');
const BOB = addressOf('bob');
const CODE = '048216';

const values = async ({ nuvra }: Handset, query: string): Promise<Value[]> =>
  rowsOf(await nuvra.ExecuteQuery(query)).map((row) => Object.values(row)[0]!);

const becomes = (handset: Handset, state: { [Field in keyof AppState]?: unknown }): Promise<void> =>
  expect.poll(() => handset.nuvra.state).toMatchObject(state);

const keyId = async ({ nuvra }: Handset): Promise<string> =>
  (await pgpEngine.describeKey(nuvra.state.keys!.public)).keyId;

/** What phones have asked of the server, oldest first. */
async function asked({ server }: Town, kind: string): Promise<Record<string, string>[]> {
  const frames = (await server.controls.relayLog()).map(({ frame }) => frame as Record<string, string>);
  return frames.filter(({ nuvrartc }) => nuvrartc === kind);
}

async function logOf({ platform: { files } }: Handset): Promise<string> {
  const logs = (await files.list(files.documents)).filter(({ name }) => name.startsWith('logs'));
  return (await Promise.all(logs.map(({ path }) => files.readText(path)))).join('');
}

test('people who never had keys get them, and only they can read what they write', async () => {
  const town = await openTown({ withoutKeys: ['alice', 'bob'] });
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  for (const phone of [alice, bob])
    await becomes(phone, { keyStatus: { existsLocal: true, existsOnServer: true }, keyEscrowChecked: true });
  expect(await keyId(alice)).not.toBe(await keyId(bob));

  await alice.nuvra.saveContactByUser({ uri: BOB, displayName: 'Bob' });
  alice.nuvra.selectChatContact(BOB);
  await expect.poll(() => alice.nuvra.lookupContact(BOB)?.publicKey).toBeTruthy();
  await say(alice, BOB, 'hello', 'hello');
  await expect.poll(() => values(bob, 'select content from messages')).toContain('hello');
  const sent = await asked(town, 'account-send-message');
  expect(sent.find(({ message_id }) => message_id === 'hello')!['content']).toMatch(/^-----BEGIN PGP MESSAGE-----/);

  const escrowed = async (): Promise<string[]> =>
    (await asked(town, 'account-store-private-key')).map(({ data }) => Buffer.from(data!, 'base64').toString());
  await expect.poll(escrowed).toHaveLength(2);
  expect((await escrowed()).join()).not.toContain('PRIVATE KEY BLOCK');
});

test('people of two domains give each other their keys before they write', async () => {
  const town = await openTown();
  const [alice, dora] = [await town.signIn('alice'), await town.signIn('dora')];
  await alice.nuvra.saveContactByUser({ uri: dora.address, displayName: 'Dora' });
  alice.nuvra.selectChatContact(dora.address);
  await expect.poll(() => alice.nuvra.lookupContact(dora.address)?.publicKey).toBeTruthy();
  await say(alice, dora.address, 'hello', 'hello');
  await expect.poll(() => values(dora, 'select content from messages')).toContain('hello');
  const sent = await asked(town, 'account-send-message');
  expect(sent.find(({ message_id }) => message_id === 'hello')!['content']).toMatch(/^-----BEGIN PGP MESSAGE-----/);
});

test('a key pair is copied to a new phone with a code, and nothing secret is logged', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await becomes(alice, { keyEscrowChecked: true });
  await town.server.controls.deleteEscrowedKey(ALICE);
  const tablet = await town.signIn('alice', { phone: 'tablet', isNew: true });
  await becomes(tablet, { showImportPrivateKeyModal: true, privateKey: null, keyEscrowChecked: true });

  alice.nuvra.showExportPrivateKeyModal();
  expect(await alice.nuvra.exportPrivateKey(CODE)).toBe(true);
  await becomes(tablet, { privateKey: expect.stringContaining('BEGIN PGP MESSAGE') });
  await tablet.nuvra.decryptPrivateKey('111111');
  await becomes(tablet, {
    showImportPrivateKeyModal: true,
    privateKeyImportStatus: 'Incorrect code',
    keys: { private: '' },
  });
  await tablet.nuvra.decryptPrivateKey(CODE);
  await becomes(tablet, { privateKeyImportStatus: 'Private key imported', privateKeyImportSuccess: true });
  expect(await keyId(tablet)).toBe(await keyId(alice));
  await becomes(alice, { showExportPrivateKeyModal: false });

  // The next new phone needs no code.
  await expect.poll(() => asked(town, 'account-store-private-key')).toHaveLength(1);
  const third = await town.signIn('alice', { phone: 'third', isNew: true });
  await becomes(third, { keys: { private: expect.stringContaining('PRIVATE KEY BLOCK') } });
  expect(await keyId(third)).toBe(await keyId(alice));

  const logs = (await Promise.all([alice, tablet, third].map(logOf))).join('');
  expect(logs).toContain('[keys] stored: imported');
  for (const secret of [CODE, PASSWORD, 'BEGIN PGP', keysOf('alice').private.split('\n')[5]!])
    expect(logs).not.toContain(secret);
});

test('what comes before the key can be read as soon as that is there', async () => {
  const town = await openTown();
  const [phone, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await becomes(phone, { keyEscrowChecked: true });
  await town.server.controls.deleteEscrowedKey(ALICE);
  const tablet = await town.signIn('alice', { phone: 'tablet', isNew: true });
  await becomes(tablet, { showImportPrivateKeyModal: true, journalSyncActive: false });
  await befriend(bob, 'alice');
  await say(bob, ALICE, 'hello');
  const heard = (): Promise<Value[]> => values(tablet, `select content from messages where from_uri = '${BOB}'`);
  await expect.poll(heard).toEqual(['Cannot decrypt message, no private key']);
  await phone.nuvra.exportPrivateKey(CODE);
  await becomes(tablet, { privateKey: expect.any(String) });
  await tablet.nuvra.decryptPrivateKey(CODE);
  await expect.poll(heard).toContain('hello');
});

test.each([
  ['a text', []],
  ['a file', [{ filename: 'map.pdf', filesize: 3, transfer_id: 'map', url: 'http://127.0.0.1:9/map.pdf' }]],
])('a new phone with its key lists the newest text of a chat that ends with %s', async (_, files) => {
  const town = await openTown();
  const [phone, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await becomes(phone, { keyEscrowChecked: true });
  await town.server.controls.deleteEscrowedKey(ALICE);
  await befriend(bob, 'alice');
  await befriend(phone, 'bob');
  await say(bob, ALICE, 'Lunch?');
  await expect.poll(() => phone.nuvra.lookupContact(BOB)?.lastMessage).toBe('Lunch?');
  await say(phone, BOB, 'At 12');
  await expect.poll(() => values(phone, "select pending from messages where content = 'At 12'")).toEqual([0]);
  for (const file of files) {
    const content = JSON.stringify({ ...file, sender: { uri: BOB }, receiver: { uri: ALICE } });
    const contentType = 'application/nuvra-file-transfer';
    await town.server.controls.injectMessage({ sender: BOB, receiver: ALICE, contentType, content });
  }
  const tablet = await town.signIn('alice', { phone: 'tablet', isNew: true });
  await becomes(tablet, { showImportPrivateKeyModal: true, journalSyncActive: false });
  const newest = (): string | null | undefined => tablet.nuvra.lookupContact(BOB)?.lastMessage;
  expect(newest()).toBeFalsy();
  await phone.nuvra.exportPrivateKey(CODE);
  await becomes(tablet, { privateKey: expect.any(String) });
  await tablet.nuvra.decryptPrivateKey(CODE);
  await expect.poll(newest).toBe('At 12');
});

test('a text sealed for an old key comes through on the next try', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await bob.nuvra.saveContactByUser({ uri: ALICE, displayName: 'Alice' });
  bob.nuvra.selectChatContact(ALICE);
  await expect.poll(() => bob.nuvra.lookupContact(ALICE)?.publicKey).toBeTruthy();

  await alice.nuvra.restorePrivateKey(keysOf('mallory'));
  alice.nuvra._formerKeys = { account: ALICE, keys: Promise.resolve([]) }; // a phone that never had the old one
  await say(bob, ALICE, 'four', 'four');
  const heard = (): Promise<Value[]> => values(alice, `select content from messages where from_uri = '${BOB}'`);
  await expect.poll(heard).toEqual(['Received message encrypted with wrong key']);
  await expect.poll(() => values(bob, "select state from messages where msg_id = 'four'")).toEqual(['error']);
  await expect.poll(() => bob.nuvra.lookupContact(ALICE)?.publicKey?.trim()).toBe(keysOf('mallory').public.trim());
  await bob.nuvra.reSendMessage(written('four', 'four'), ALICE);
  await expect.poll(heard).toContain('four');
  expect(await values(alice, `select encrypted from messages where encrypted > 0 and from_uri = '${BOB}'`)).toEqual([
    2,
  ]);
});

test('a backup leaves as a file that only its code opens, and no copy of it stays behind', async () => {
  const town = await openTown();
  const { nuvra, phone, platform } = await town.signIn('alice');
  const offered = async (isShared: boolean): Promise<string> => {
    const question = await phone.whenAsked('share');
    const text = await platform.files.readText(question.asked.url!);
    phone.answer(question, isShared);
    return text;
  };
  const [text, isOut] = await Promise.all([offered(true), nuvra.exportPrivateKey(CODE, true)]);
  expect(isOut).toBe(true);
  const [publicKey, sealed] = text.split(/(?=-----BEGIN PGP MESSAGE)/);
  expect(publicKey!.trim()).toBe(keysOf('alice').public.trim());
  expect(await pgpEngine.decryptWithPassword(sealed!, CODE)).toBe(keysOf('alice').private);

  expect(await Promise.all([offered(false), nuvra.exportPrivateKey(CODE, true)])).toEqual([expect.any(String), false]);
  const left = (await platform.files.list(platform.files.caches)).map(({ name }) => name);
  expect(left.filter((name) => name.includes('private-key'))).toEqual([]);
});
