import { createHash, randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import type { Contact } from '../src/contacts/contact';
import type { ChatMessage } from '../src/foundation/chatMessage';
import { rowsOf } from '../src/foundation/database';
import type { FileTransferMetadata } from '../src/foundation/fileTransferMetadata';
import { addressOf, type Handset, type Name, openTown, type Town } from './kit';
import { keysOf } from './kit/people';

const FILE = 'application/nuvra-file-transfer';
const BOB = addressOf('bob');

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
  await Promise.all([talkTo(alice, 'bob'), talkTo(bob, 'alice')]);
  return { town, alice, bob };
}

async function sendFile({ nuvra, platform }: Handset, fileName: string, content: Uint8Array): Promise<ChatMessage> {
  const uri = `${platform.files.caches}/picked`;
  await platform.files.writeBytes(uri, content);
  const message = (await nuvra.file2ChatMessage({ uri, fileName }))!;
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
  const content = new Uint8Array(randomBytes(3_000_000));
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
