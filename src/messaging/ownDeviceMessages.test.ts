import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { OWN } from '../../test/offlineAccount';
import { openReceiver } from '../../test/receiver';
import type { Nuvra } from '../core/Nuvra';
import type { MessageState } from '../nuvrartc/types';
import { chunkTextForSend } from './textChunks';

const BOB = 'bob@alpha.test';
const FILE = 'application/nuvra-file-transfer';
const sealed = (text: string): string => `-----BEGIN PGP MESSAGE-----\n${text}\n-----END PGP MESSAGE-----`;

const takers = [
  'handleDataExportAnnouncement',
  'handleAddressbookNotify',
  '_handleAccountStorageMessage',
  'applyMessagesBulkDelete',
  'applyFilesPurge',
  'handleRemotePrivateKey',
  'hideImportPrivateKeyModal',
] as const satisfies (keyof Nuvra)[];

const roads: [contentType: string, taker: string][] = [
  ['application/nuvra-zrtp-negotiation', 'nobody'],
  ['application/nuvra-data-export', 'handleDataExportAnnouncement'],
  ['application/nuvra-addressbook-update', 'handleAddressbookNotify'],
  ['application/nuvra-storage-changed', '_handleAccountStorageMessage'],
  ['application/nuvra-messages-bulk-delete', 'applyMessagesBulkDelete'],
  ['application/nuvra-files-purge', 'applyFilesPurge'],
  ['application/nuvra-api-files-purge', 'nobody'],
  ['application/nuvra-account-delete-request', 'nobody'],
  ['text/pgp-public-key', 'nobody'],
  ['text/pgp-public-key-imported', 'hideImportPrivateKeyModal'],
  ['text/pgp-private-key', 'handleRemotePrivateKey'],
  ['message/imdn', 'nobody'],
  ['application/nuvra-contact-update', 'nobody'],
];

test('what the own devices tell each other is handed on, and no conversation shows it', async () => {
  const { hearOwn, nuvra, values } = await openReceiver();
  let called: string[] = [];
  for (const name of takers) vi.spyOn(nuvra, name).mockImplementation((() => void called.push(name)) as never);
  const taken: typeof roads = [];
  for (const [contentType] of roads) {
    called = [];
    await hearOwn('{}', { contentType, receiver: OWN });
    taken.push([contentType, called.join() || 'nobody']);
  }
  expect(taken).toEqual(roads);
  expect(await values('select content_type from messages')).toEqual([]);
});

test('a text from another device stands here as if it had been written here', async () => {
  const { hearOwn, nuvra, phone, receipts, values } = await openReceiver();
  vi.spyOn(phone.pgp, 'decrypt').mockResolvedValue('see https://a.test');
  const saved = vi.spyOn(nuvra, 'saveNuvraContact');
  const at = Date.now() + 1000;
  await hearOwn(sealed('text'), { id: 'm1', at });
  expect(nuvra.lookupContact(BOB)).toMatchObject({ direction: 'outgoing', lastMessageId: 'm1', unread: [] });
  expect(nuvra.lookupContact(BOB)?.timestamp.getTime()).toBe(at);
  expect(await values(`select content || ' ' || encrypted || ' ' || has_link from messages`)).toEqual([
    'see https://a.test 2 1',
  ]);
  saved.mockClear();
  await hearOwn(sealed('text'), { id: 'm1', at });
  expect([saved.mock.calls, receipts]).toEqual([[], []]);
});

test('a peer who answers before the copy of a text is stored is heard', async () => {
  const { hearOwn, nuvra, phone, values } = await openReceiver();
  let open = (_text: string): void => undefined;
  vi.spyOn(phone.pgp, 'decrypt').mockReturnValue(new Promise((opened) => (open = opened)));
  const copied = hearOwn(sealed('text'), { id: 'm1' });
  nuvra.messageStateChanged('m1', 'displayed', {});
  open('hello');
  await copied;
  await expect.poll(() => values('select received from messages')).toEqual([1]);
});

test('what peers say of other messages does not wait for a text from another device', async () => {
  const { hearOwn, message, nuvra, phone, values } = await openReceiver();
  await message('known', OWN, { to_uri: BOB, direction: 'outgoing', pending: 0 });
  vi.spyOn(phone.pgp, 'decrypt').mockReturnValue(new Promise(() => undefined));
  void hearOwn(sealed('text'), { id: 'new' });
  nuvra.messageStateChanged('known', 'displayed', {});
  await expect.poll(() => values('select state from messages')).toEqual(['displayed']);
});

test('without a key a sealed text from another device waits for the journal', async () => {
  const { hearOwn, nuvra, values } = await openReceiver();
  await changeState(nuvra, { keys: { public: '', private: '' }, keyEscrowChecked: true });
  await hearOwn(sealed('text'));
  expect([nuvra.state.allContacts, await values('select msg_id from messages')]).toEqual([[], []]);
});

test('a long text from another device is one text', async () => {
  const { hearOwn, receipts, values } = await openReceiver();
  const text = 'many words '.repeat(1000);
  const pieces = chunkTextForSend(text, 'text/plain', 3)!;
  for (const [index, piece] of pieces.entries()) await hearOwn(piece, { id: `p${index}` });
  expect(await values('select content from messages')).toEqual([text]);
  expect(await values('select msg_id from messages')).toEqual(['p0']);
  expect(receipts).toEqual([]);
});

test('a copy is stored as far as it has come; nobody knows other states', async () => {
  const { hearOwn, values } = await openReceiver();
  for (const state of ['pending', 'accepted', 'delivered', 'displayed', 'failed', 'odd'])
    await hearOwn('hello', { id: state, state: state as MessageState });
  const columns = ['msg_id', 'pending', 'sent', 'received']
    .map((column) => `ifnull(${column}, '-')`)
    .join(` || ' ' || `);
  expect(await values(`select ${columns} from messages order by rowid`)).toEqual([
    'pending 1 - -',
    'accepted 0 - -',
    'delivered 0 1 -',
    'displayed 0 1 1',
    'failed 0 1 0',
  ]);
});

test('the server’s copy of an upload completes the row that is here', async () => {
  const { hearOwn, message, nuvra } = await openReceiver();
  await message('f1', OWN, { to_uri: BOB, content_type: FILE, direction: 'outgoing' });
  const merged = vi.spyOn(nuvra, 'updateFileTransferMessageSql');
  const url = 'https://files.test/a.png';
  await hearOwn(JSON.stringify({ filename: 'a.png', url, local_url: '/theirs' }), { id: 'f1', contentType: FILE });
  const [[id, metadata, ...state]] = merged.mock.calls as [Parameters<typeof nuvra.updateFileTransferMessageSql>];
  expect([id, state]).toEqual(['f1', [0, null, null, 'accepted']]);
  expect(JSON.parse(metadata)).toEqual({
    transfer_id: 'f1',
    filename: 'a.png',
    url,
    sender: { uri: OWN, displayName: '' },
    receiver: { uri: BOB },
    direction: 'outgoing',
  });
});
