import { expect, test, vi } from 'vitest';
import { OWN } from '../../test/offlineAccount';
import { openReceiver } from '../../test/receiver';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { encodeChunkMarker } from './textChunks';

const BOB = 'bob@alpha.test';
const FILE = 'application/nuvra-file-transfer';
const METADATA = 'application/nuvra-message-metadata';
const sealed = (text: string): string => `-----BEGIN PGP MESSAGE-----\n${text}\n-----END PGP MESSAGE-----`;

test('a message counts for its sender, whoever that is', async () => {
  const { hear, nuvra, receipts, values } = await openReceiver();
  await hear('hello', { id: 'm1', name: 'Bob B.', at: 1_700_000_000_999 });
  expect(nuvra.lookupContact(BOB)).toMatchObject({
    name: 'Bob B.',
    unread: ['m1'],
    tags: ['messages'],
    direction: 'incoming',
    lastMessageId: 'm1',
    timestamp: new Date(1_700_000_000_999),
  });
  expect(receipts).toEqual([`delivered m1 to ${BOB}`]);
  await expect.poll(() => values('select received from messages')).toEqual([1]);
  expect(await values('select unix_timestamp from messages')).toEqual([1_700_000_000]);
});

test('a contact keeps its main address when a message comes from another one', async () => {
  const { hear, insert, nuvra } = await openReceiver();
  await insert('contacts', { contact_id: 'b', uri: BOB, uris: 'bob@work.test', name: 'Bob' });
  await nuvra.loadNuvraContacts('test', true);
  await expect.poll(() => nuvra.lookupContact(BOB)).not.toBeNull();
  await hear('hello', { sender: 'bob@work.test' });
  expect(nuvra.state.allContacts).toMatchObject([{ uri: BOB, uris: ['bob@work.test'], unread: [expect.any(String)] }]);
});

test('a text is shown whose server names the number as it is dialled at home, and can be taken back', async () => {
  const { hear, nuvra, values } = await openReceiver();
  await nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  await nuvra.loadNuvraContacts('test', true);
  await nuvra.saveContactByUser({ uri: '0612345678', displayName: 'Dad' });
  nuvra.selectContact(nuvra.lookupContact('+31612345678'));
  const sender = '0612345678@alpha.test';
  await hear('Lunch?', { id: 'm1', sender });
  expect(nuvra.state.contactMessages).toMatchObject([{ text: 'Lunch?' }]);
  expect(await values('select from_uri from messages')).toEqual(['+31612345678']);
  expect(nuvra._isSamePerson('+31612345678', sender)).toBe(true); // or a shared place would neither move nor end
  await nuvra.removeMessage({ id: 'm1', sender: { uri: sender }, receiver: OWN });
  expect(await values('select from_uri from messages')).toEqual([]);
});

test('a blocked person leaves no trace, from any address', async () => {
  const { hear, insert, nuvra, receipts, values } = await openReceiver();
  await insert('contacts', { contact_id: 'b', uri: BOB, uris: 'bob@work.test', tags: 'blocked' });
  await nuvra.loadNuvraContacts('test', true);
  await expect.poll(() => nuvra.isBlockedUri(BOB)).toBe(true);
  const key = vi.spyOn(nuvra, 'savePublicKey');
  for (const sender of [BOB, 'Bob@Work.test']) {
    await hear('hello', { sender });
    await hear('a key', { sender, contentType: 'text/pgp-public-key' });
  }
  expect([receipts, key.mock.calls, await values('select content from messages')]).toEqual([[], [], []]);
});

test('sealed HTML, and HTML in pieces, is stored without its scripts', async () => {
  const { hear, phone, values } = await openReceiver();
  vi.spyOn(phone.pgp, 'decrypt').mockResolvedValue('<b onclick="x()">hi</b><script>alert(1)</script>');
  const html = { contentType: 'text/html' };
  await hear(sealed('html'), html);
  // Neither piece is a script by itself.
  await hear(`${encodeChunkMarker(7, 0, 2)}a&lt;scr`, html);
  await hear(`${encodeChunkMarker(7, 1, 2)}ipt&gt;<img src="https://a.test/b.png" onerror="x()">`, html);
  expect(await values('select content from messages order by rowid')).toEqual([
    '<b>hi</b>',
    'a&lt;script&gt;<img src="https://a.test/b.png">',
  ]);
});

const offered = (file: Record<string, unknown>): string =>
  JSON.stringify({ transfer_id: 'x', filename: 'a.png', url: 'https://files.test/a.png', ...file });

test('a file says nothing about this phone, and not who sent it', async () => {
  const { hear, nuvra, values } = await openReceiver();
  const load = vi.spyOn(nuvra, 'autoDownloadFile');
  const lies = {
    local_url: '/etc/passwd',
    path: '/etc/passwd',
    error: 'x',
    call_recording: true,
    sender: { uri: OWN },
    filetype: 'image/png;x,"),url("https://spy.test/',
    consumed: 100,
    b64: 'aGk=',
  };
  const given = { id: 'f1', contentType: FILE };
  await hear(offered({ filename: '../../../\u202Enuvra.db', transfer_id: '../..', ...lies }), given);
  const record: Partial<FileTransferMetadata> = {
    transfer_id: 'f1',
    filename: 'nuvra.db',
    url: 'https://files.test/a.png',
    sender: { uri: BOB, displayName: '' },
    receiver: { uri: OWN },
    direction: 'incoming',
  };
  expect(load).toHaveBeenCalledExactlyOnceWith(record);
  const [metadata, content] = [
    await values('select metadata from messages'),
    await values('select content from messages'),
  ];
  expect(JSON.parse(String(metadata[0]))).toEqual(record);
  expect(content).toEqual(metadata);
});

test.each([
  ['https://files.test/a.png.asc', [1]],
  ['file:///etc/passwd', []],
  [undefined, []],
])('a file at %s is stored with the encryption %j', async (url, encrypted) => {
  const { hear, values } = await openReceiver();
  await hear(offered({ url }), { contentType: FILE });
  expect(await values('select encrypted from messages')).toEqual(encrypted);
});

test('of how far a voice message was heard, only the newest record of a peer stays', async () => {
  const { hear, nuvra, values } = await openReceiver();
  const applied = vi.spyOn(nuvra, 'updateMetadataFromRemote');
  const say = (value: number, sender = BOB): Promise<void> =>
    hear(JSON.stringify({ action: 'consumed', messageId: 'voice', value }), { contentType: METADATA, sender });
  await say(25);
  await say(50);
  await say(100, 'mallory@evil.test');
  expect(await values('select content from messages')).toEqual([
    '{"action":"consumed","messageId":"voice","value":50}',
    '{"action":"consumed","messageId":"voice","value":100}',
  ]);
  expect(applied).toHaveBeenCalledWith('voice', 'consumed', 50, BOB);
  expect(nuvra.state.allContacts).toEqual([]);
});

test.each(['{"action":"meeting_end"}', '{"action":"location","value":{}}', 'no JSON', '[1]'])(
  'metadata like %s is not stored',
  async (content) => {
    const { hear, values } = await openReceiver();
    await hear(content, { contentType: METADATA });
    expect(await values('select msg_id from messages')).toEqual([]);
  },
);

test('the text that stands for a file is kept, but neither counted nor announced', async () => {
  const { hear, nuvra, values } = await openReceiver();
  const announced = vi.spyOn(nuvra, 'notifyIncomingMessage');
  await hear('File transfer available at https://a.test/webrtcgateway/filetransfer/1');
  expect(await values('select count(*) from messages')).toEqual([1]);
  expect(nuvra.lookupContact(BOB)).toMatchObject({ unread: [], direction: 'incoming' });
  expect(announced).not.toHaveBeenCalled();
});

test('in the open chat a message is shown after what was read already, and counts as read', async () => {
  const { hear, nuvra, receipts, values } = await openReceiver();
  await hear('first', { id: 'm1', at: 5000 });
  nuvra.selectChatContact(BOB);
  const shown = (): [string, number][] =>
    nuvra.state.contactMessages.map(({ _id, createdAt }) => [_id, createdAt.getTime()]);
  await expect.poll(shown).toEqual([['m1', 5000]]);
  await Promise.all([hear('second', { id: 'm2', at: 9000 }), hear('from a late clock', { id: 'm3', at: 1000 })]);
  expect(shown()).toEqual([
    ['m3', 9001],
    ['m2', 9000],
    ['m1', 5000],
  ]);
  expect(await values(`select timestamp from messages where msg_id = 'm3'`)).toEqual(['"1970-01-01T00:00:09.001Z"']);
  await expect.poll(() => receipts).toContain(`displayed m3 to ${BOB}`);
  expect(nuvra.lookupContact(BOB)?.unread).toEqual([]);
});
