import { expect, test } from 'vitest';
import type { Contact } from '../src/contacts/contact';
import type { ChatMessage } from '../src/foundation/chatMessage';
import { rowsOf } from '../src/foundation/database';
import type { Row } from '../src/platform/database';
import { addressOf, type Handset, type Name, openTown } from './kit';
import { keysOf } from './kit/people';

const ALICE = addressOf('alice');

const rows = async ({ nuvra }: Handset): Promise<Row[]> =>
  rowsOf(
    await nuvra.ExecuteQuery(
      `select * from messages where from_uri <> to_uri and system is null and category is not null
         and ifnull(deleted, 0) = 0 order by timestamp`,
    ),
  );
const texts = async (handset: Handset): Promise<unknown[]> => (await rows(handset)).map(({ content }) => content);
const unread = ({ nuvra }: Handset, address: string): string[] => nuvra.lookupContact(address)?.unread ?? [];

/** So that they write sealed. */
async function befriend({ nuvra }: Handset, name: Name): Promise<void> {
  const contact = nuvra.newContact(addressOf(name), name) as Contact;
  contact.publicKey = keysOf(name).public;
  await nuvra.saveNuvraContact(contact.uri, contact, 'addContact');
  await expect.poll(() => nuvra.lookupContact(contact.uri)?.publicKey).toBeTruthy();
}

async function write({ nuvra }: Handset, to: Name, text: string, id = text): Promise<void> {
  const message: ChatMessage = {
    _id: id,
    key: id,
    text,
    createdAt: new Date(),
    direction: 'outgoing',
    contentType: 'text/plain',
    metadata: {},
    user: {},
  };
  await nuvra.sendMessage(addressOf(to), message);
}

/** With its connection back, the phone has also caught up. */
async function reconnect(handset: Handset): Promise<void> {
  const { nuvra } = handset;
  handset.loseNetwork();
  await expect.poll(() => nuvra.state.registrationState).toBe('failed');
  handset.regainNetwork();
  await inStep(handset);
}
async function inStep(handset: Handset): Promise<void> {
  await handset.registered();
  await expect.poll(() => handset.nuvra.syncRequested, { timeout: 10_000 }).toBe(false);
}

test('what was written to a phone without network arrives in order, and once', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(alice, 'bob');
  await inStep(bob);
  bob.loseNetwork();
  await expect.poll(() => bob.nuvra.state.registrationState).toBe('failed');
  const long = Array.from({ length: 1500 }, (_, line) => `line ${line}`).join('\n');
  for (const text of ['one', 'two', long]) await write(alice, 'bob', text, text.slice(0, 6));
  await expect.poll(() => rows(alice)).toMatchObject([{ pending: 0 }, { pending: 0 }, { pending: 0 }]);
  bob.regainNetwork();
  await inStep(bob);
  expect(await texts(bob)).toEqual(['one', 'two', long]);
  expect(unread(bob, ALICE)).toHaveLength(3);
  await expect.poll(() => rows(alice)).toMatchObject([{ sent: 1 }, { sent: 1 }, { sent: 1 }]);

  bob.nuvra.selectChatContact(ALICE);
  await expect.poll(() => bob.nuvra.state.contactMessages).toHaveLength(3);
  for (const handset of [bob, alice, bob, alice]) await reconnect(handset);
  expect(await texts(bob)).toEqual(['one', 'two', long]);
  expect(await texts(alice)).toEqual(['one', 'two', long]);
  expect(unread(bob, ALICE)).toEqual([]);
  expect(bob.nuvra.state.contactMessages).toHaveLength(3);
});
