import { expect, test, vi } from 'vitest';
import { catchUp, journal } from '../../test/catchUp';
import { changeState } from '../../test/changeState';
import { OWN, offlineAccount } from '../../test/offlineAccount';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { type Given, openReceiver, type Receiver } from '../../test/receiver';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { usePhone } from '../platform/phone';
import { transferFolder } from './transferPaths';

const BOB = 'bob@alpha.test';
const FILE = 'application/nuvra-file-transfer';
const voice = (more: Partial<FileTransferMetadata> = {}): FileTransferMetadata => ({
  transfer_id: 't1',
  filename: 'a.m4a',
  url: 'http://127.0.0.1:9/a.m4a',
  sender: { uri: BOB },
  receiver: { uri: OWN },
  ...more,
});

test.each([
  ['t1', BOB, `${OWN}/${BOB}/t1`],
  ['..', BOB, null],
  ['../../nuvra.db', BOB, null],
  ['', BOB, null],
  ['t1', '..', null],
  ['t1', 'bob/../carol@alpha.test', null],
  ['t1', 'bob\\carol@alpha.test', null],
])('the files of transfer "%s" with "%s" lie in %s', (transfer_id, uri, folder) => {
  const { phone } = startRun(memoryPhone('alice'));
  usePhone(phone);
  const expected = folder && `${phone.files.documents}/${folder}`;
  expect(transferFolder(OWN, voice({ transfer_id, sender: { uri } }))).toBe(expected);
});

test('whoever changes a record at the same time undoes nothing', async () => {
  const { message, nuvra, values } = await offlineAccount();
  const file = voice({ error: 'timeout', thumbnail: 'old' });
  await message('t1', BOB, { content_type: FILE, metadata: JSON.stringify(file) });
  await Promise.all([
    nuvra.updateFileTransferMetadata({ ...file }, 'thumbnail', 'new'),
    nuvra.updateFileTransferMetadata({ ...file }, 'duration', 7),
    nuvra.updateFileTransferMetadata({ ...file }, 'dimensions', { width: 4, height: 3 }),
    nuvra.updateFileTransferMetadata({ ...file }, 'dimensions', { width: 0, height: 9 }),
    nuvra.saveTransfer(OWN, 't1', { error: null }),
  ]);
  const { error: _, ...others } = file;
  const stored = JSON.parse(String((await values('select metadata from messages'))[0])) as unknown;
  expect(stored).toEqual({ ...others, thumbnail: 'new', duration: 7, width: 4, height: 3 });
});

test.each<[string, (phone: Receiver, file: string, given: Given) => Promise<void>]>([
  ['at once', ({ hearOwn }, file, given) => hearOwn(file, given)],
  ['after a lost connection', (phone, file, given) => catchUp(phone, journal([file, { ...given, sender: OWN }]))],
])('a file that has arrived just when it was taken back does not come back, heard of %s', async (_, hearOf) => {
  const phone = await openReceiver();
  const { nuvra, values } = phone;
  await nuvra.deleteMessage('t1', BOB);
  const removal = vi.spyOn(nuvra, 'deleteMessage');
  nuvra.cancelledUploads.add('t1');
  await hearOf(phone, JSON.stringify(voice()), { id: 't1', contentType: FILE, receiver: BOB });
  expect(removal).toHaveBeenCalledWith('t1', BOB); // also from the other side
  expect(await values('select msg_id from messages')).toEqual([]);
});

test('only who has a voice message can say how it looks and how far it was heard', async () => {
  const { hear, nuvra, values } = await openReceiver();
  vi.spyOn(nuvra, 'autoDownloadFile').mockReturnValue();
  const tell = (action: string, value: unknown, sender: string): Promise<void> =>
    hear(JSON.stringify({ action, messageId: 't1', value }), {
      sender,
      contentType: 'application/nuvra-message-metadata',
    });
  const record = async (): Promise<FileTransferMetadata> =>
    JSON.parse(String((await values(`select metadata from messages where msg_id = 't1'`))[0]));
  const peaks = { l: [1, 2], r: [3, 4] };

  await tell('peaks', peaks, BOB);
  await tell('peaks', { l: [9], r: [9] }, 'mallory@alpha.test');
  await hear(JSON.stringify(voice()), { id: 't1', contentType: FILE });
  await expect.poll(record).toMatchObject({ peaks });

  await tell('consumed', 75, BOB);
  await expect.poll(record).toMatchObject({ consumed: 75 });
  await tell('consumed', 50, BOB);
  await tell('consumed', 100, 'mallory@alpha.test');
  await tell('consumed', 'all', BOB);
  await tell('peaks', { l: ['<b>'], r: [] }, BOB);
  await nuvra._sleep(0);
  expect(await record()).toMatchObject({ consumed: 75, peaks });
});

test('a sender hears of each quarter once, from those who like to tell', async () => {
  const { message, nuvra } = await openReceiver();
  const sent = vi.spyOn(nuvra, 'sendMessage').mockResolvedValue(true);
  const heard = async (file: FileTransferMetadata, ...percents: number[]): Promise<unknown[]> => {
    sent.mockClear();
    for (const percent of percents) await nuvra.sendConsumedMessage(file, percent);
    return sent.mock.calls.map(([address, { metadata }]) => `${address} ${String(metadata['value'])}`);
  };
  const file = voice();
  await message('t1', BOB, { content_type: FILE, metadata: JSON.stringify(file) });
  expect(await heard(file, 0, 24, 25, 30, 80, 60, 100, 100)).toEqual([`${BOB} 25`, `${BOB} 75`, `${BOB} 100`]);
  expect(await heard(voice({ call_recording: true }), 100)).toEqual([]);
  expect(await heard(voice({ sender: { uri: OWN }, receiver: { uri: BOB } }), 100)).toEqual([]);
  await nuvra.setAccountSetting('privacy.readReceipts', false);
  expect(await heard(voice(), 100)).toEqual([]);
});

test('sealed files of closed chats, of which a new phone gets thousands, do not all wait for its key', async () => {
  const { nuvra } = await openReceiver();
  await changeState(nuvra, { keys: null });
  const waits = vi.spyOn(nuvra, '_sleep');
  nuvra.autoDownloadFile(voice({ url: 'http://127.0.0.1:9/a.m4a.asc' }));
  await new Promise((later) => setTimeout(later, 200));
  expect(waits).not.toHaveBeenCalled();
});
