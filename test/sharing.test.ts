import { afterEach, expect, test, vi } from 'vitest';
import type { ChatMessage } from '../src/foundation/chatMessage';
import { FILE } from '../src/foundation/contentTypes';
import { rowsOf } from '../src/foundation/database';
import type { FileTransferMetadata } from '../src/foundation/fileTransferMetadata';
import { addressOf, befriend, type Handset, type Name, openTown, PASSWORD } from './kit';

const BOB = addressOf('bob');
const CAROL = addressOf('carol');
const PICTURE = Uint8Array.from(
  atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='),
  (one) => one.charCodeAt(0),
);

afterEach(() => vi.restoreAllMocks());

async function openChat(handset: Handset, name: Name): Promise<void> {
  await befriend(handset, name);
  handset.nuvra.selectChatContact(addressOf(name));
  await expect.poll(() => handset.nuvra.state.selectedContact?.uri).toBe(addressOf(name));
  // Until then no file loads by itself, unless it is seen.
  await expect.poll(() => handset.nuvra.state).toMatchObject({ journalSyncActive: false, syncConversations: false });
}

const records = async ({ nuvra }: Handset): Promise<FileTransferMetadata[]> => {
  const query = `select metadata from messages where content_type = 'application/nuvra-file-transfer' order by rowid`;
  return rowsOf(await nuvra.ExecuteQuery(query)).map(
    (row) => JSON.parse(String(row['metadata'])) as FileTransferMetadata,
  );
};

test('a picture shared from another app reaches everybody who was picked, also after a look elsewhere', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await openChat(bob, 'alice');
  for (const name of ['bob', 'carol'] as const) await befriend(alice, name);
  const { nuvra } = alice;

  await alice.phone.shareIntoApp({ files: [{ name: 'holiday.png', type: 'image/png', content: PICTURE }] });
  await expect
    .poll(() => nuvra.state)
    .toMatchObject({ shareToContacts: true, sharedContent: [{ mimeType: 'image/png' }] });
  for (const address of [BOB, CAROL]) nuvra.updateSelection(address);
  await expect.poll(() => nuvra.state.selectedContacts).toEqual([BOB, CAROL]);
  alice.phone.home();
  alice.phone.openApp();
  vi.spyOn(nuvra, 'sendMessage').mockResolvedValueOnce(false).mockResolvedValueOnce(false); // the phone is full
  await nuvra.shareContent();
  expect(nuvra.state).toMatchObject({ shareToContacts: true, selectedContacts: [BOB, CAROL] });
  await nuvra.shareContent();
  await expect
    .poll(() => nuvra.state)
    .toMatchObject({ shareToContacts: false, sharedContent: [], selectedContacts: [] });

  await expect.poll(async () => (await records(bob))[0]?.local_url).toMatch(/holiday\.png$/);
  expect(await bob.platform.files.readBytes((await records(bob))[0]!.local_url!)).toEqual(PICTURE);
  const sent = await records(alice);
  expect(sent.map(({ receiver }) => receiver.uri)).toEqual([BOB, CAROL]);
  expect(new Set(sent.map(({ transfer_id }) => transfer_id)).size).toBe(2);
  await expect
    .poll(
      async () =>
        (await town.server.controls.relayLog()).filter(({ frame }) =>
          JSON.stringify(frame).includes(sent[1]!.transfer_id),
        ).length,
    )
    .toBeGreaterThan(0);

  // Nobody needs the copies any more.
  const copies = [...nuvra.sharedAndroidFiles];
  alice.phone.home();
  await expect.poll(async () => Promise.all(copies.map(alice.platform.files.exists))).toEqual([false]);
});

test('files that are still being copied when somebody else signs in wait for their author, and nobody else sends them', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await openChat(bob, 'alice');
  for (const name of ['bob', 'carol'] as const) await befriend(alice, name);
  const { nuvra, platform } = alice;
  const file = (name: string): string => `${platform.files.caches}/${name}.png`;
  for (const name of ['one', 'two', 'shared']) await platform.files.writeBytes(file(name), PICTURE);
  const attached = [await nuvra.file2ChatMessage(file('one'), BOB), await nuvra.file2ChatMessage(file('two'), BOB)];
  const { copy } = platform.files;
  let goOn = (): void => undefined;
  const isSwitched = new Promise<void>((switched) => (goOn = switched));
  vi.spyOn(platform.files, 'copy').mockImplementation((from, to) => isSwitched.then(() => copy(from, to)));
  nuvra.setState({ sharedContent: [{ path: file('shared') }], selectedContacts: [CAROL, BOB], shareToContacts: true });
  const sending = [
    nuvra.shareContent(),
    (async () => {
      for (const message of attached) await nuvra.sendMessage(BOB, message!, FILE); // as the chat does
    })(),
  ];
  await expect.poll(() => platform.files.copy).toHaveBeenCalledTimes(2);

  await alice.nuvra.switchAccount(addressOf('mallory'), PASSWORD);
  await alice.registered();
  goOn();
  await Promise.all(sending);
  const sent = async (): Promise<string[]> =>
    (await records(alice)).map(({ filename, receiver, sender }) => [filename, sender.uri, receiver.uri].join()).sort();
  const all = [
    `one.png,${alice.address},${BOB}`,
    `shared.png,${alice.address},${BOB}`,
    `shared.png,${alice.address},${CAROL}`,
    `two.png,${alice.address},${BOB}`,
  ];
  expect(await sent()).toEqual(all);
  expect(alice.nuvra.state.contactMessages).toEqual([]);

  await alice.nuvra.switchAccount(alice.address, PASSWORD);
  const received = async (): Promise<unknown[]> => (await records(bob)).map(({ filename }) => filename).toSorted();
  await expect.poll(received).toEqual(['one.png', 'shared.png', 'two.png']);
});

test('what is shared before the app knows its contacts waits for them', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  alice.kill();
  await alice.phone.shareIntoApp({ text: 'https://example.test/page' });
  await alice.open();
  await expect
    .poll(() => alice.nuvra.state.sharedContent)
    .toEqual([{ mimeType: 'text/plain', text: 'https://example.test/page' }]);
  alice.nuvra.endShareContent();
  await alice.nuvra.fetchSharedItemsAndroidAtStart(); // as every load of the contacts does
  await expect.poll(() => alice.nuvra.state).toMatchObject({ sharedContent: [], shareToContacts: false });
});

test('an iPhone finds once what others have left for it, and offers what came last', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice', { os: 'ios' });
  const notice = vi.spyOn(alice.nuvra, 'postSystemNotification');
  await alice.phone.shareIntoApp({ text: 'hello', files: [{ name: 'a.png', type: 'image/png', content: PICTURE }] });
  await alice.nuvra.fetchSharedItemsiOS();
  await expect
    .poll(() => alice.nuvra.state.sharedContent)
    .toMatchObject([{ fileName: 'a.png', mimeType: 'image/png' }, { text: 'hello' }]);
  expect(notice).toHaveBeenCalledWith('Share file with contacts');
  // Who thinks better of it, and shares something else, sends that.
  await alice.phone.shareIntoApp({ files: [{ name: 'b.png', type: 'image/png', content: PICTURE }] });
  await alice.nuvra.fetchSharedItemsiOS();
  await expect.poll(() => alice.nuvra.state.sharedContent).toMatchObject([{ fileName: 'b.png' }]);
  alice.nuvra.endShareContent();
  await alice.reopen();
  await alice.registered();
  await alice.nuvra.fetchSharedItemsiOS();
  expect(alice.nuvra.state.sharedContent).toEqual([]);
});

test('a forwarded file is a new one for its new receiver, and the user is back where it came from', async () => {
  const town = await openTown();
  const [alice, carol] = [await town.signIn('alice'), await town.signIn('carol')];
  for (const name of ['carol', 'bob'] as const) await openChat(alice, name);
  await openChat(carol, 'alice');
  const { nuvra, platform } = alice;
  const uri = `${platform.files.caches}/picked`;
  await platform.files.writeText(uri, 'content');
  const file = (await nuvra.file2ChatMessage({ uri, fileName: 'a.txt' }))!;
  await nuvra.sendMessage(BOB, file, file.contentType);
  const gone: ChatMessage = { ...file, metadata: { ...file.metadata, local_url: null, transfer_id: 'gone' } };
  const notice = vi.spyOn(nuvra, 'postSystemNotification');

  nuvra.forwardMessages([file, gone], BOB);
  nuvra.updateSelection(CAROL);
  await expect.poll(() => nuvra.state).toMatchObject({ selectedContact: null, selectedContacts: [CAROL] });
  await nuvra.shareContent();
  expect(notice).toHaveBeenCalledWith('Original file not available anymore');
  await expect.poll(() => nuvra.state.selectedContact?.uri).toBe(BOB);
  await expect.poll(async () => (await records(carol))[0]?.local_url).toMatch(/a\.txt$/);
  const ids = (await records(alice)).map(({ transfer_id }) => transfer_id);
  expect(ids).toEqual([file._id, (await records(carol))[0]!.transfer_id]);
  expect(ids[0]).not.toBe(ids[1]);
});

test('space that is freed on one device is freed on the others, and the files can be fetched again', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  const tablet = await town.signIn('bob', { phone: 'tablet' });
  await openChat(alice, 'bob');
  for (const device of [bob, tablet]) await openChat(device, 'alice');
  const uri = `${alice.platform.files.caches}/picked`;
  await alice.platform.files.writeText(uri, 'content');
  const file = (await alice.nuvra.file2ChatMessage({ uri, fileName: 'a.txt' }))!;
  await alice.nuvra.sendMessage(BOB, file, file.contentType);
  const isHere = async (device: Handset): Promise<boolean> =>
    (await records(device))[0]?.local_url?.endsWith('a.txt') === true;
  for (const device of [bob, tablet]) await expect.poll(() => isHere(device)).toBe(true);

  const { rows, names } = await bob.nuvra.loadFreeSpaceInventory();
  expect(rows).toMatchObject([{ id: file._id, contact: alice.address, kind: 'other', size: 7 }]);
  expect(names).toEqual({ [alice.address]: 'alice' });
  expect(await bob.nuvra.freeUpSpace(rows, { kind: 'video' })).toBeNull();
  expect(await bob.nuvra.freeUpSpace(rows, { contact: alice.address })).toEqual({
    freed: 7,
    ids: [file._id],
    errors: 0,
    announced: true,
  });
  for (const device of [bob, tablet])
    await expect.poll(async () => (await records(device))[0]).toMatchObject({ purged: true });
  const folder = `${tablet.platform.files.documents}/${BOB}/${alice.address}/${file._id}`;
  expect(await tablet.platform.files.exists(folder)).toBe(false);

  const record = tablet.nuvra.contactMessageIndex[file._id]!.metadata as FileTransferMetadata;
  tablet.nuvra.autoDownloadFile(record, { viewport: true });
  expect(await isHere(tablet)).toBe(false);
  await tablet.nuvra.downloadFile(record, true);
  expect(await isHere(tablet)).toBe(true);
});
