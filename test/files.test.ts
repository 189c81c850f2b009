import { createHash, randomBytes } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Contact } from '../src/contacts/contact';
import type { ChatMessage } from '../src/foundation/chatMessage';
import { rowsOf } from '../src/foundation/database';
import type { FileTransferMetadata } from '../src/foundation/fileTransferMetadata';
import { changeState } from './changeState';
import { addressOf, type Handset, type Name, openTown, PASSWORD, type Town } from './kit';
import { keysOf } from './kit/people';

afterEach(() => vi.restoreAllMocks());

const FILE = 'application/nuvra-file-transfer';
const BOB = addressOf('bob');

/** Meanwhile no file loads by itself, unless it is seen. */
const inStep = ({ nuvra }: Handset): Promise<void> =>
  expect.poll(() => nuvra.state).toMatchObject({ journalSyncActive: false, syncConversations: false });

/** With the other's chat open, and their key at hand. */
async function talkTo({ nuvra }: Handset, name: Name): Promise<void> {
  const contact = nuvra.newContact(addressOf(name), name) as Contact;
  contact.publicKey = keysOf(name).public;
  await nuvra.saveNuvraContact(contact.uri, contact, 'addContact');
  await expect.poll(() => nuvra.lookupContact(contact.uri)?.publicKey).toBeTruthy();
  nuvra.selectChatContact(contact.uri);
  await expect.poll(() => nuvra.state.selectedContact?.uri).toBe(contact.uri);
}

async function twoInTouch(): Promise<{ town: Town; alice: Handset; bob: Handset }> {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await Promise.all([talkTo(alice, 'bob'), talkTo(bob, 'alice'), inStep(bob)]);
  return { town, alice, bob };
}

async function sendFile(
  { nuvra, platform }: Handset,
  fileName: string,
  content: Uint8Array,
  wishes: Partial<FileTransferMetadata> = {},
): Promise<ChatMessage> {
  const uri = `${platform.files.caches}/picked`;
  await platform.files.writeBytes(uri, content);
  const message = (await nuvra.file2ChatMessage({ uri, fileName }, BOB))!;
  Object.assign(message.metadata, wishes);
  expect(await nuvra.sendMessage(BOB, message, FILE)).toBe(true);
  return message;
}

const transfers = async ({ nuvra }: Handset): Promise<FileTransferMetadata[]> => {
  const result = await nuvra.ExecuteQuery('select metadata from messages where content_type = ?', [FILE]);
  return rowsOf(result).map((row) => JSON.parse(String(row['metadata'])) as FileTransferMetadata);
};

const digest = (content: Uint8Array): string => createHash('sha256').update(content).digest('hex');

/** The names and digests of what has arrived, once there are this many. */
async function arrived(handset: Handset, count = 1): Promise<[string, string][]> {
  const whole = async (): Promise<FileTransferMetadata[]> =>
    (await transfers(handset)).filter(({ local_url }) => local_url && !local_url.endsWith('.asc'));
  await expect.poll(async () => (await whole()).length).toBe(count);
  const { readBytes } = handset.platform.files;
  return Promise.all((await whole()).map(async (file) => [file.filename, digest(await readBytes(file.local_url!))]));
}

const rowOf = async ({ nuvra }: Handset, id: string): Promise<Record<string, unknown> | undefined> =>
  rowsOf(await nuvra.ExecuteQuery('select * from messages where msg_id = ?', [id]))[0];

test('a document travels sealed, arrives as it was, and its sender sees that it was read', async () => {
  const { alice, bob } = await twoInTouch();
  const content = new Uint8Array(randomBytes(300_000));
  const { _id } = await sendFile(alice, 'Report #2 50%.pdf', content);

  expect(await arrived(bob)).toEqual([['Report_#2_50%.pdf', digest(content)]]);
  const [{ url } = { url: '' }] = await transfers(bob);
  expect((await (await fetch(url!)).text()).startsWith('-----BEGIN PGP MESSAGE-----\n\n')).toBe(true);
  await expect.poll(() => rowOf(alice, _id)).toMatchObject({ pending: 0, sent: 1, received: 1, state: 'displayed' });
  await expect.poll(() => alice.nuvra.state.contactMessages).toMatchObject([{ received: true, failed: false }]);
  expect(alice.nuvra.state.transferProgress).toEqual({});
  expect(bob.nuvra.state.transferProgress).toEqual({});
  expect(await rowOf(bob, _id)).toMatchObject({ encrypted: 2 });
});

test('an empty document is on both phones, also when the chat is opened again', async () => {
  const { alice, bob } = await twoInTouch();
  await sendFile(alice, 'notes.txt', new Uint8Array());
  expect(await arrived(bob)).toEqual([['notes.txt', digest(new Uint8Array())]]);
  for (const { nuvra } of [alice, bob]) {
    const [file] = await nuvra.getMessages(nuvra.state.selectedContact!);
    expect(file?.metadata.local_url).toMatch(/notes.txt$/);
  }
});

test('a photo arrives small, or as it was taken when its sender wants that, but never tells where', async () => {
  const { alice, bob } = await twoInTouch();
  const { files, images } = alice.platform;
  const [pixels, small] = [randomBytes(1000), new Uint8Array(randomBytes(100))];
  const takenAt = (place: string): Uint8Array => new Uint8Array([...pixels, ...Buffer.from(`GPSLatitude="${place}"`)]);
  vi.spyOn(images, 'size').mockResolvedValue({ width: 4000, height: 3000 });
  vi.spyOn(images, 'shrink').mockImplementation(async (_from, to) => {
    await files.writeBytes(to, small);
    return { width: 1200, height: 900 };
  });
  await sendFile(alice, 'a.jpg', takenAt('52'));
  expect(await arrived(bob)).toEqual([['a.jpg', digest(small)]]);
  await sendFile(alice, 'b.jpg', takenAt('52'), { fullSize: true });
  expect(await arrived(bob, 2)).toContainEqual(['b.jpg', digest(takenAt('  '))]);
});

test('pictures sent together stay in their order, whatever becomes of the network, and wait for no video', async () => {
  const { town, alice, bob } = await twoInTouch();
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  const { transfers: line } = alice.platform;
  const { upload } = line;
  let finishVideo = (): void => undefined;
  const videoIsThrough = new Promise<void>((through) => (finishVideo = through));
  let tell = (): void => undefined;
  const firstHasBegun = new Promise<void>((begun) => (tell = begun));
  let isFirst = true;
  vi.spyOn(line, 'upload').mockImplementation((url, ...given) => {
    if (url.includes('trip.mp4'))
      return { done: videoIsThrough.then(() => upload(url, ...given).done), cancel: () => undefined };
    if (isFirst) alice.loseNetwork();
    tell();
    isFirst = false;
    return upload(url, ...given);
  });
  // The server has started anew as well, and doesn't know the phone at first.
  await town.server.controls.disturbHttp({ path: '/filetransfer', method: 'POST', what: { status: 401 }, times: 1 });

  for (const [name, size] of Object.entries({ 'trip.mp4': 1000, '1.jpg': 1_000_000, '2.jpg': 100_000, '3.jpg': 1000 }))
    await sendFile(alice, name, new Uint8Array(size), { fullSize: true });
  await firstHasBegun; // a million bytes are sealed before
  await expect.poll(() => alice.nuvra.canSend()).toBe(false);
  alice.regainNetwork();
  await arrived(bob, 3);
  finishVideo();
  await arrived(bob, 4);
  for (const [{ nuvra }, peer] of [
    [bob, alice.address],
    [tablet, BOB],
  ] as const) {
    const shown = async (): Promise<unknown[]> =>
      (await nuvra.getMessages(peer)).map(({ metadata }) => metadata.filename?.replace('.asc', ''));
    await expect.poll(shown).toEqual(['trip.mp4', '3.jpg', '2.jpg', '1.jpg']);
  }
});

test('a file picked without a network leaves sealed after the app was killed, and arrives once', async () => {
  const { alice, bob } = await twoInTouch();
  const content = new Uint8Array(randomBytes(1000));
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.canSend()).toBe(false);
  const { _id } = await sendFile(alice, 'a.pdf', content);
  alice.kill();
  await alice.open();
  alice.regainNetwork();
  await expect.poll(() => rowOf(alice, _id)).toMatchObject({ pending: 0, sent: 1 });
  await alice.nuvra.sendPendingMessages();
  expect(await arrived(bob)).toEqual([['a.pdf', digest(content)]]);
  expect(await transfers(bob)).toMatchObject([{ url: expect.stringMatching(/\/a\.pdf\.asc$/) }]);
});

test('photos that are sent are kept at once, and arrive in their order, though the app ends before they were moved', async () => {
  const { alice, bob } = await twoInTouch();
  const { files } = alice.platform;
  vi.spyOn(files, 'move').mockReturnValue(new Promise(() => undefined));
  const names = ['one.jpg', 'two.jpg', 'three.jpg'];
  for (const fileName of names) {
    const uri = `${files.caches}/${fileName}`;
    await files.writeBytes(uri, new Uint8Array(randomBytes(1000)));
    const message = (await alice.nuvra.file2ChatMessage({ uri, fileName }, BOB))!;
    message.metadata['isSpare'] = true;
    void alice.nuvra.sendMessage(BOB, message, FILE);
  }
  await expect.poll(async () => (await transfers(alice)).length).toBe(3);
  alice.kill();
  await alice.open();
  expect((await arrived(bob, 3)).map(([name]) => name)).toEqual(names);
});

test('a file leaves by itself, however often its network goes for a moment', async () => {
  const { alice, bob } = await twoInTouch();
  const { transfers: line } = alice.platform;
  const { upload } = line;
  const leaving = vi.spyOn(line, 'upload').mockImplementation((...given) => {
    const underway = upload(...given);
    if (leaving.mock.calls.length > 3) return underway;
    alice.loseNetwork();
    alice.regainNetwork();
    return underway;
  });
  const content = new Uint8Array(randomBytes(1000));
  await sendFile(alice, 'a.pdf', content);
  expect(await arrived(bob)).toEqual([['a.pdf', digest(content)]]);
});

test('a file that is sent while the app still starts arrives', async () => {
  const { alice, bob } = await twoInTouch();
  const content = new Uint8Array(randomBytes(1000));
  await alice.reopen();
  await sendFile(alice, 'a.pdf', content);
  expect(await arrived(bob)).toEqual([['a.pdf', digest(content)]]);
});

test('a file that the server has no time for waits, whatever it says', async () => {
  const { town, alice, bob } = await twoInTouch();
  const content = new Uint8Array(randomBytes(1000));
  for (const status of [503, 401, 500])
    await town.server.controls.disturbHttp({ path: '/filetransfer', method: 'POST', what: { status }, times: 1 });
  await sendFile(alice, 'memo.m4a', content);
  expect(await arrived(bob)).toEqual([['memo.m4a', digest(content)]]);
});

test('a file that the server refuses is marked, reaches nobody, and can be sent again', async () => {
  const { town, alice, bob } = await twoInTouch();
  const content = new Uint8Array(randomBytes(1000));
  await town.server.controls.disturbHttp({ path: '/filetransfer', method: 'POST', what: { status: 413 }, times: 1 });
  const { _id } = await sendFile(alice, 'a.pdf', content);
  const shown = (id: string): ChatMessage | undefined =>
    alice.nuvra.state.contactMessages.find((message) => message._id === id);
  await expect
    .poll(() => shown(_id))
    .toMatchObject({ failed: true, pending: false, text: 'Upload a.pdf - Upload failed (413)' });
  await alice.nuvra.sendPendingMessages();
  expect(await transfers(bob)).toEqual([]);
  await alice.nuvra.reSendMessage(shown(_id)!, BOB);
  expect(await arrived(bob)).toEqual([['a.pdf', digest(content)]]);
});

test('a file that can not be sealed does not leave in plain', async () => {
  const { alice, bob } = await twoInTouch();
  const upload = vi.spyOn(alice.platform.transfers, 'upload');
  vi.spyOn(alice.platform.pgp, 'encryptFile').mockRejectedValueOnce(new Error('The disk is full'));
  const { _id } = await sendFile(alice, 'a.pdf', new Uint8Array(10));
  await expect.poll(() => rowOf(alice, _id)).toMatchObject({ pending: 0, state: 'failed' });
  expect(await transfers(alice)).toMatchObject([{ failed: true, error: 'Cannot encrypt file' }]);
  expect(upload).not.toHaveBeenCalled();
  expect(await transfers(bob)).toEqual([]);
});

test('an upload that is taken back ends, and never begins again', async () => {
  const { town, alice, bob } = await twoInTouch();
  const removal = vi.spyOn(alice.nuvra, 'deleteMessage');
  await town.server.controls.disturbHttp({ path: '/filetransfer', what: { delayMs: 300 }, times: 1 });
  const { _id, metadata } = await sendFile(alice, 'a.pdf', new Uint8Array(10));
  await expect.poll(() => alice.nuvra.state.transferProgress[_id]?.stage).toBe('upload');
  await alice.nuvra.uploadFile(metadata as FileTransferMetadata, true);
  expect(removal).toHaveBeenCalledWith(_id, BOB, false);
  await expect.poll(() => alice.nuvra.state.transferProgress).toEqual({});
  await alice.nuvra.uploadFile(metadata as FileTransferMetadata);
  await expect.poll(async () => [...(await transfers(alice)), ...(await transfers(bob))]).toEqual([]);
});

test('a file whose account leaves while it is being sent waits until the account is back', async () => {
  const { town, alice, bob } = await twoInTouch();
  const switchTo = async (name: Name): Promise<void> => {
    await alice.nuvra.switchAccount(addressOf(name), PASSWORD);
    await expect.poll(() => alice.nuvra.state.accountId).toBe(addressOf(name));
    await alice.registered();
  };
  const content = new Uint8Array(randomBytes(1000));
  await town.server.controls.disturbHttp({ path: '/filetransfer', method: 'POST', what: { delayMs: 500 }, times: 1 });
  const { _id } = await sendFile(alice, 'a.pdf', content);
  await expect.poll(() => alice.nuvra.state.transferProgress[_id]?.stage).toBe('upload');
  await switchTo('carol');
  await expect.poll(() => alice.nuvra.state.transferProgress).toEqual({});
  expect(await rowOf(alice, _id)).toMatchObject({ account: alice.address, pending: 1 });
  expect(await alice.platform.files.exists(`${alice.platform.files.documents}/${addressOf('carol')}`)).toBe(false);
  await switchTo('alice');
  expect(await arrived(bob)).toEqual([['a.pdf', digest(content)]]);
});

test('a file that can not be fetched again stays as it is', async () => {
  const { town, alice, bob } = await twoInTouch();
  const content = new Uint8Array(randomBytes(1000));
  const { _id } = await sendFile(alice, 'a.pdf', content);
  const before = await arrived(bob);
  const removal = vi.spyOn(bob.nuvra, 'deleteMessage');
  const record = bob.nuvra.contactMessageIndex[_id]!.metadata as FileTransferMetadata;

  await town.server.controls.disturbHttp({ path: '/filetransfer', method: 'GET', what: { status: 404 } });
  await bob.nuvra.downloadFile(record, true);
  expect(await arrived(bob)).toEqual(before);
  await expect.poll(() => bob.nuvra.state.contactMessages[0]?.text).toBe('Download failed: a.pdf - File not found');
  expect(removal).not.toHaveBeenCalled();

  await bob.platform.files.remove(record.local_url!);
  await bob.nuvra.downloadFile(record, true);
  await expect.poll(() => bob.nuvra.contactMessageIndex[_id]?.text).toMatch('a.pdf - File has expired');
  expect(removal).not.toHaveBeenCalled();
});

test('a file sealed for another key says so, is tried once, and opens when the right key is there', async () => {
  const { alice, bob } = await twoInTouch();
  const keys = bob.nuvra.state.keys!;
  await changeState(bob.nuvra, { keys: { ...keys, private: keysOf('carol').private } });
  const opened = vi.spyOn(bob.platform.pgp, 'decryptFile');
  const content = new Uint8Array(randomBytes(1000));
  const { _id } = await sendFile(alice, 'a.pdf', content);
  const shown = (): ChatMessage | undefined => bob.nuvra.contactMessageIndex[_id];
  await expect.poll(() => shown()?.text).toBe('Decrypt a.pdf - Incorrect encryption key');
  expect(opened).toHaveBeenCalledTimes(1);
  await changeState(bob.nuvra, { keys });
  await bob.nuvra.decryptFile(shown()!.metadata as FileTransferMetadata);
  expect(await arrived(bob)).toEqual([['a.pdf', digest(content)]]);
  expect(shown()).toMatchObject({ text: 'a.pdf', failed: false });
});

test('a download survives a lost network, and a closed app', async () => {
  const { town, alice, bob } = await twoInTouch();
  await town.server.controls.disturbHttp({ path: '/filetransfer', method: 'GET', what: { delayMs: 300 } });
  const downloads = vi.spyOn(bob.platform.transfers, 'download');
  const comes = async (name: string): Promise<void> => {
    const { _id } = await sendFile(alice, name, new Uint8Array(randomBytes(1000)));
    await expect.poll(() => bob.nuvra.state.transferProgress[_id]?.stage).toBe('download');
  };
  await comes('a.pdf');
  for (let time = 1; time <= 5; time += 1) {
    bob.loseNetwork();
    await expect.poll(() => bob.nuvra.canSend()).toBe(false);
    const { length: asked } = downloads.mock.calls;
    bob.regainNetwork();
    await bob.registered();
    await expect.poll(() => downloads.mock.calls.length, { timeout: 3000 }).toBeGreaterThan(asked);
  }
  await inStep(bob);
  expect((await arrived(bob)).map(([name]) => name)).toEqual(['a.pdf']);

  await comes('b.pdf');
  await bob.reopen();
  expect((await arrived(bob, 2)).map(([name]) => name)).toEqual(['a.pdf', 'b.pdf']);
});

test('a file that is taken back goes from everywhere, though the server has no time for that at first', async () => {
  const { town, alice, bob } = await twoInTouch();
  const { _id } = await sendFile(alice, 'passport.pdf', new Uint8Array(randomBytes(1000)));
  await arrived(bob);
  const [{ url } = { url: '' }] = await transfers(bob);
  const status = async (): Promise<number> => (await fetch(url!)).status;
  expect(await status()).toBe(200);
  const refusal = { request: 'account-remove-message', reason: '500 Server error', times: 2 } as const;
  await town.server.controls.disturbRequests(refusal);
  await alice.nuvra.deleteMessage(_id, BOB);
  await expect.poll(() => transfers(bob)).toEqual([]);
  expect(await status()).toBe(404);
});

test('a full phone fetches nothing, and says why', async () => {
  const { alice, bob } = await twoInTouch();
  vi.spyOn(bob.platform.files, 'freeSpace').mockResolvedValue(10);
  const notice = vi.spyOn(bob.nuvra, 'postSystemNotification');
  await sendFile(alice, 'a.pdf', new Uint8Array(1000));
  await expect.poll(() => notice.mock.calls).toEqual([['Not enough free space']]);
  expect(await transfers(bob)).toMatchObject([{ filename: 'a.pdf.asc' }]);
});

test('a file that finds no space on its way says so, and comes by itself after the next start', async () => {
  const { alice, bob } = await twoInTouch();
  const { transfers: line } = bob.platform;
  const { download } = line;
  vi.spyOn(line, 'download').mockImplementation((...given) => {
    const task = download(...given);
    task.stop();
    const listen: typeof task.listen = ({ error }) => {
      queueMicrotask(() => error?.({ error: 'No space left', errorCode: 0 }));
      return { remove: () => undefined };
    };
    return { ...task, listen };
  });
  const content = new Uint8Array(randomBytes(1000));
  await sendFile(alice, 'a.pdf', content);
  await expect.poll(() => transfers(bob)).toMatchObject([{ failed: false, error: 'Not enough free space' }]);
  await bob.reopen();
  await talkTo(bob, 'alice');
  await inStep(bob);
  const [transfer] = await transfers(bob);
  bob.nuvra.autoDownloadFile(transfer!, { viewport: true }); // as the chat does with what is seen
  expect(await arrived(bob)).toEqual([['a.pdf', digest(content)]]);
  expect((await transfers(bob))[0]).not.toHaveProperty('error');
});

test('a file comes by itself although its server is just starting anew', async () => {
  const { town, alice, bob } = await twoInTouch();
  await town.server.controls.disturbHttp({ path: '/filetransfer', method: 'GET', what: { status: 503 }, times: 1 });
  const content = new Uint8Array(randomBytes(1000));
  await sendFile(alice, 'a.pdf', content);
  expect(await arrived(bob)).toEqual([['a.pdf', digest(content)]]);
});

test('a file that never ends is broken off, and one at a stranger’s server waits for a tap', async () => {
  const { town, bob } = await twoInTouch();
  let sent = 0;
  const server = createServer((_request, response) => {
    const more = setInterval(() => response.write(Buffer.alloc(1_000_000), () => (sent += 1_000_000)), 1);
    response.on('close', () => clearInterval(more));
  });
  await new Promise<void>((listening) => server.listen(0, listening));
  onTestFinished(() => void server.close());
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/a.pdf`;
  const record = { transfer_id: 'endless', filename: 'a.pdf', filesize: 1000, url };
  const parties = { sender: { uri: addressOf('alice') }, receiver: { uri: BOB } };
  await town.server.controls.injectMessage({
    sender: addressOf('alice'),
    receiver: BOB,
    contentType: FILE,
    content: JSON.stringify({ ...record, ...parties }),
  });
  await expect.poll(() => transfers(bob)).toHaveLength(1);
  const [transfer] = await transfers(bob);
  bob.nuvra.autoDownloadFile(transfer!, { viewport: true });
  await bob.nuvra._sleep(50);
  expect(sent).toBe(0);
  await bob.nuvra.downloadFile(transfer!, true);
  expect(await transfers(bob)).toMatchObject([{ failed: true, error: 'File is larger than its sender said' }]);
  expect(sent).toBeLessThan(20_000_000);
});
