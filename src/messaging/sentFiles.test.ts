import { expect, test, vi } from 'vitest';
import { OWN, type OfflineAccount, offlineAccount } from '../../test/offlineAccount';
import type { ChatMessage } from '../foundation/chatMessage';

const BOB = 'bob@alpha.test';
const FILE = 'application/nuvra-file-transfer';

/** What the user reads in the chat, and what is uploaded and deleted, in order. */
async function follow({ nuvra }: OfflineAccount): Promise<string[]> {
  const seen: string[] = [];
  vi.spyOn(nuvra, 'renderSystemMessage').mockImplementation(async (_address, text) => void seen.push(text));
  vi.spyOn(nuvra, 'uploadFile').mockImplementation(async ({ url }) => void seen.push(`upload ${url}`));
  vi.spyOn(nuvra, 'deleteMessage').mockImplementation(async (id) => void seen.push(`delete ${id}`));
  await new Promise<void>((set) => nuvra.setState({ fileTransferUrl: 'http://files', contactsLoaded: true }, set));
  return seen;
}

const picked = (path: string, filename: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  _id: 't1',
  key: 't1',
  text: filename,
  createdAt: new Date(),
  direction: 'outgoing',
  contentType: FILE,
  metadata: { transfer_id: 't1', path, filename, sender: { uri: OWN }, receiver: { uri: BOB } },
  user: {},
  ...more,
});

test.each([
  ['Report #2 50%.pdf', 'Report #2 50%.pdf'],
  ['../../../nuvra.db', 'nuvra.db'],
  ['..', 'file-t1'],
])('a file called "%s" leaves from a copy called "%s"', async (name, safe) => {
  const account = await offlineAccount();
  const { nuvra, phone, values } = account;
  const seen = await follow(account);
  const source = `${phone.files.caches}/picked`;
  await phone.files.writeText(source, 'content');
  expect(await nuvra.sendMessage(BOB, picked(source, name), FILE)).toBe(true);
  expect(await phone.files.readText(`${phone.files.documents}/${OWN}/${BOB}/t1/${safe}`)).toBe('content');
  const address = [OWN, BOB, 't1', safe].map(encodeURIComponent).join('/');
  expect(seen).toEqual([`upload http://files/${address}`]);
  expect(await values('select msg_id from messages where pending = 1')).toEqual(['t1']);
});

test('a picked copy is moved to where it leaves from, unless the phone can not store the message', async () => {
  const account = await offlineAccount();
  const { nuvra, phone } = account;
  const seen = await follow(account);
  const source = `${phone.files.caches}/picked`;
  await phone.files.writeText(source, 'content');
  const send = (): Promise<boolean> => {
    const file = picked(source, 'a.png');
    file.metadata['isSpare'] = true;
    return nuvra.sendMessage(BOB, file, FILE);
  };
  await nuvra.ExecuteQuery(
    `create temp trigger full before insert on messages begin select raise(abort, 'No space left'); end`,
  );
  expect([await send(), await phone.files.exists(source)]).toEqual([false, true]);
  await nuvra.ExecuteQuery('drop trigger full');
  expect([await send(), await phone.files.exists(source)]).toEqual([true, false]);
  expect(seen.at(-1)).toContain('/a.png');
});

test('a file for a telephone number leaves to the full address, which the server knows', async () => {
  const account = await offlineAccount();
  const { nuvra, phone } = account;
  const seen = await follow(account);
  const file = picked(`${phone.files.caches}/picked`, 'a.png');
  await phone.files.writeText(file.metadata.path!, 'content');
  file.metadata.receiver = { uri: '+31207654321' };
  expect(await nuvra.sendMessage('+31207654321', file, FILE)).toBe(true);
  const address = [OWN, '+31207654321@alpha.test', 't1', 'a.png'].map(encodeURIComponent).join('/');
  expect(seen).toEqual([`upload http://files/${address}`]);
});

test('a file that is gone is not sent, and the user reads why', async () => {
  const account = await offlineAccount();
  const seen = await follow(account);
  const { nuvra, phone, values } = account;
  vi.mocked(nuvra.deleteMessage).mockRestore();
  expect(await nuvra.sendMessage(BOB, picked(`${phone.files.caches}/gone`, 'a.png'), FILE)).toBe(false);
  expect(seen).toEqual(['Original file not available anymore']);
  await expect.poll(() => values('select msg_id from messages')).toEqual([]);
});

test('a failed file is sent again as a new one, and only then is the old one deleted', async () => {
  const account = await offlineAccount();
  const { nuvra, phone } = account;
  const seen = await follow(account);
  const folder = `${phone.files.documents}/${OWN}/${BOB}/t1`;
  const copy = `${folder}/a.png`;
  await phone.files.makeFolder(folder);
  await phone.files.writeText(copy, 'content');
  const failed = picked('/gone', 'a.png', { failed: true });
  Object.assign(failed.metadata, { local_url: `file://${copy}.asc`, error: 'Upload failed' });

  vi.spyOn(phone.files, 'copy').mockRejectedValueOnce(new Error('The disk is full'));
  await nuvra.reSendMessage(failed, BOB);
  expect(seen.splice(0)).toEqual([expect.stringMatching(/^delete (?!t1)/), 'Resend failed: The disk is full']);

  await nuvra.reSendMessage(failed, BOB);
  expect(seen.splice(0)).toEqual([expect.stringContaining('/a.png'), 'delete t1']);

  await phone.files.remove(copy);
  await nuvra.reSendMessage(failed, BOB);
  expect(seen).toEqual(['Cannot resend: the file is no longer available on this device']);
});

test.each([
  ['text/plain', null, '1 < 2'],
  ['text/html', '<b>1 &lt; 2</b>', '<b>1 &lt; 2</b>'],
])('a failed message in %s is sent again under a new id, as it was', async (contentType, html, content) => {
  const account = await offlineAccount();
  const seen = await follow(account);
  const failed = picked('', '1 < 2', { contentType, html, metadata: {}, failed: true });
  await account.nuvra.reSendMessage(failed, BOB);
  expect(seen).toEqual(['delete t1']);
  expect(await account.values(`select content from messages where pending = 1 and msg_id <> 't1'`)).toEqual([content]);
});
