import { expect, test } from 'vitest';
import { OWN, offlineAccount } from '../../test/offlineAccount';

const BOB = 'bob@alpha.test';
const FILE = 'application/nuvra-file-transfer';

test('a restore for which there is no room says so, and can be repeated', async () => {
  const { message, nuvra } = await offlineAccount();
  await message('1', BOB);
  await message('2', BOB);
  const { path } = await nuvra.backupMessages();
  await nuvra.ExecuteQuery('delete from messages');
  await nuvra.ExecuteQuery(`create trigger full before insert on messages when new.msg_id = '2'
    begin select raise(abort, 'database or disk is full'); end`);
  expect(await nuvra.restoreMessagesFromBackup(path!)).toEqual({
    ok: false,
    added: 1,
    error: '1 message could not be stored.',
  });
  await nuvra.ExecuteQuery('drop trigger full');
  expect(await nuvra.restoreMessagesFromBackup(path!)).toEqual({ ok: true, added: 1, missing: 0 });
});

test('a message comes back also when somebody else has written something under its id', async () => {
  const { message, nuvra, values } = await offlineAccount();
  const received = { direction: 'incoming' };
  await message('1', BOB, { ...received, content: 'I promise to pay' });
  const { path } = await nuvra.backupMessages();
  await nuvra.ExecuteQuery('delete from messages');
  await message('1', 'mallory@alpha.test', { ...received, content: 'hi' });
  expect(await nuvra.restoreMessagesFromBackup(path!)).toEqual({ ok: true, added: 1, missing: 0 });
  expect(await nuvra.restoreMessagesFromBackup(path!)).toEqual({ ok: true, added: 0, missing: 0 });
  expect(await values('select content from messages order by rowid')).toEqual(['hi', 'I promise to pay']);
});

test('what is damaged in a backup keeps nothing else of it back', async () => {
  const { message, nuvra, phone } = await offlineAccount();
  await message('1', BOB);
  const { path } = await nuvra.backupMessages();
  const file = JSON.parse(await phone.files.readText(path!)) as { messages: unknown[] };
  const damaged = [null, 7, { msg_id: '2', content: {} }];
  await phone.files.writeText(path!, JSON.stringify({ ...file, messages: [...damaged, ...file.messages] }));
  await nuvra.ExecuteQuery('delete from messages');
  expect(await nuvra.loadMessageBackup(path!)).toMatchObject({ ok: true, newCount: 2 });
  expect(await nuvra.restoreMessagesFromBackup(path!)).toMatchObject({ added: 1 });
});

test('a file that was cut off by a full disk is not taken for a whole one', async () => {
  const { nuvra, phone } = await offlineAccount();
  const { writeBytes } = phone.files;
  const metadata = JSON.stringify({ transfer_id: 't1', filename: 'photo.jpg', filetype: 'image/jpeg' });
  const row = { msg_id: 'f1', content_type: FILE, from_uri: BOB, to_uri: OWN, direction: 'incoming', metadata };
  const take = (): Promise<boolean> => nuvra.saveImportedExportFile(row, Uint8Array.of(1, 2, 3), 'A phone');
  const folder = `${phone.files.documents}/${OWN}/${BOB}/t1`;

  Object.assign(phone.files, {
    writeBytes: async (path: string, bytes: Uint8Array) => {
      await writeBytes(path, bytes.subarray(0, 1));
      throw new Error('No space left on device');
    },
  });
  expect(await take()).toBe(false);
  expect(await phone.files.names(folder)).toEqual([]);
  Object.assign(phone.files, { writeBytes });
  expect(await take()).toBe(true);
  expect(await phone.files.readBytes(`${folder}/photo.jpg`)).toEqual(Uint8Array.of(1, 2, 3));
});

test('a file that could not be decrypted here, and comes open from another phone, counts as one that was seen', async () => {
  const { message, nuvra, values } = await offlineAccount();
  const metadata = JSON.stringify({ transfer_id: 't1', filename: 'photo.jpg', filetype: 'image/jpeg' });
  const row = { msg_id: 'f1', content_type: FILE, from_uri: BOB, to_uri: OWN, direction: 'incoming', metadata };
  await message('f1', BOB, { ...row, encrypted: 1 });
  const take = (sent: string): Promise<boolean> =>
    nuvra.saveImportedExportFile({ ...row, metadata: sent }, Uint8Array.of(1, 2, 3), 'A phone');
  expect(await take(metadata.replace('photo.jpg', 'photo.jpg.asc'))).toBe(true);
  expect(await values('select encrypted from messages')).toEqual([1]);
  expect(await take(metadata)).toBe(true);
  expect(await values('select encrypted from messages')).toEqual([2]);
});
