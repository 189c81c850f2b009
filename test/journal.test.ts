import { expect, onTestFinished, test, vi } from 'vitest';
import { rowsOf } from '../src/foundation/database';
import type { Row } from '../src/platform/database';
import { addressOf, befriend, type Handset, type Name, openTown, PASSWORD, say } from './kit';
import { keysOf } from './kit/people';
import { person, seedBook } from './kit/seededBook';

const ALICE = addressOf('alice');
const BOB = addressOf('bob');

const rows = async ({ nuvra }: Handset): Promise<Row[]> =>
  rowsOf(
    await nuvra.ExecuteQuery(
      `select * from messages where from_uri <> to_uri and system is null and category is not null
         and ifnull(deleted, 0) = 0 order by timestamp`,
    ),
  );
const texts = async (handset: Handset): Promise<string[]> =>
  (await rows(handset)).map(({ content }) => String(content));
const unread = ({ nuvra }: Handset, address: string): readonly string[] => nuvra.lookupContact(address)?.unread ?? [];

const write = (handset: Handset, to: Name, text: string, id = text): Promise<boolean> =>
  say(handset, addressOf(to), text, id);

async function goOffline(handset: Handset): Promise<void> {
  handset.loseNetwork();
  await expect.poll(() => handset.nuvra.state.registrationState).toBe('failed');
}
/** With its connection back, the phone has also caught up. */
async function reconnect(handset: Handset): Promise<void> {
  await goOffline(handset);
  handset.regainNetwork();
  await inStep(handset);
}
async function inStep(handset: Handset): Promise<void> {
  await handset.registered();
  await expect.poll(() => handset.nuvra.syncRequested).toBe(false);
}

test('what was written to a phone without network arrives in order, and once', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(alice, 'bob');
  await inStep(bob);
  await goOffline(bob);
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

test('what was deleted offline goes from the others, or only from here, and never comes back', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  for (const text of ['secret', 'mine', 'hello']) await write(alice, 'bob', text);
  for (const handset of [bob, tablet]) await expect.poll(() => texts(handset)).toEqual(['secret', 'mine', 'hello']);

  await goOffline(tablet);
  await goOffline(alice);
  await alice.nuvra.deleteMessage('secret', BOB, true);
  await alice.nuvra.deleteMessage('mine', BOB, false);
  await alice.reopen();
  alice.regainNetwork();
  await expect.poll(() => texts(bob)).toEqual(['mine', 'hello']);
  tablet.regainNetwork();
  await expect.poll(() => texts(tablet)).toEqual(['mine', 'hello']);
  for (const handset of [alice, alice, tablet]) await reconnect(handset);
  expect(await texts(alice)).toEqual(['hello']);
  expect(await texts(tablet)).toEqual(['mine', 'hello']);
  expect(alice.nuvra.outgoingJournalEntries).toEqual({});
});

test('a new phone shows the whole conversation as soon as it has the key', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(alice, 'bob');
  await befriend(bob, 'alice');
  const long = Array.from({ length: 900 }, (_, line) => `line ${line}`).join('\n');
  await write(alice, 'bob', 'hello');
  await write(bob, 'alice', long, 'long');
  await expect.poll(() => texts(alice)).toEqual(['hello', long]); // nobody answers while its parts are still leaving
  await write(alice, 'bob', 'bye');
  await expect.poll(() => texts(bob)).toEqual(['hello', long, 'bye']);
  bob.nuvra.selectChatContact(ALICE);
  await expect.poll(() => unread(bob, ALICE)).toEqual([]);

  const tablet = await town.signIn('bob', { phone: 'tablet', isNew: true });
  await inStep(tablet);
  await expect.poll(() => tablet.nuvra.state.keys?.private).toBeTruthy();
  tablet.nuvra.selectChatContact(ALICE);
  const shown = (): unknown[] => tablet.nuvra.state.contactMessages.map(({ text }) => text);
  await expect.poll(shown).toEqual(['bye', long, 'hello']);
  expect(await texts(tablet)).toEqual(['hello', long, 'bye']);
  await expect.poll(() => tablet.nuvra.lookupContact(ALICE)).toMatchObject({ lastMessage: 'bye', unread: [] });
});

test('a new phone whose address book the server refuses for good shows the conversations all the same', async () => {
  const town = await openTown({ addressBook: true });
  const [old, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await write(old, 'bob', 'Hello');
  await write(bob, 'alice', 'Hi');
  await expect.poll(() => texts(old)).toEqual(['Hello', 'Hi']);
  await town.server.controls.disturbBook({ request: 'addressbook-fetch', what: '404 Not found', account: ALICE });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const tablet = await town.signIn('alice', { phone: 'tablet', isNew: true });
  const textsLater = (): Promise<string[]> => vi.advanceTimersByTimeAsync(100).then(() => texts(tablet));
  await expect.poll(textsLater).toEqual(['Hello', 'Hi']);
});

test('a new phone whose address book the server refuses for a moment hears nobody who is blocked', async () => {
  const town = await openTown({ addressBook: true });
  await seedBook(town, 'alice', [person('m', 'Mallory', addressOf('mallory'))], { Blocked: ['m'] });
  const [bob, mallory] = [await town.signIn('bob'), await town.signIn('mallory')];
  for (const each of [mallory, bob]) {
    await write(each, 'alice', each.owner);
    await expect.poll(() => rows(each)).toMatchObject([{ pending: 0 }]);
  }
  const refusal = { request: 'addressbook-fetch', what: '404 Not found', account: ALICE, times: 1 } as const;
  await town.server.controls.disturbBook(refusal);
  const alice = await town.signIn('alice', { isNew: true });
  await expect.poll(() => texts(alice)).toEqual(['bob']);
});

test('a phone says only once that it was activated, also when the next start is a first sync again', async () => {
  const { nuvra } = await (await openTown()).signIn('alice');
  await expect.poll(() => nuvra.lookupContact(ALICE)?.lastMessage).toMatch(/^Account activated on /);
  const send = vi.spyOn(nuvra, 'sendMessage');
  await nuvra.afterFirstSync();
  expect(send).not.toHaveBeenCalled();
});

test('an app that is killed while it catches up goes on where it was, and shows everything once', async () => {
  const town = await openTown();
  const bob = await town.signIn('bob');
  await inStep(bob);
  await goOffline(bob);
  const expected = Array.from({ length: 1200 }, (_, index) => `text ${index}`);
  for (const content of expected)
    await town.server.controls.injectMessage({ sender: ALICE, receiver: BOB, contentType: 'text/plain', content });
  bob.regainNetwork();
  for (const share of [1, 50]) {
    await expect.poll(async () => (await rows(bob)).length, { interval: 1 }).toBeGreaterThan(share);
    bob.kill();
    await bob.open();
  }
  await inStep(bob);
  expect((await texts(bob)).toSorted()).toEqual(expected.toSorted());
  expect(unread(bob, ALICE)).toHaveLength(1200);
  expect(await bob.platform.files.list(`${bob.platform.files.documents}/${BOB}/journal`)).toEqual([]);
});

test('whoever looks for links goes on seeing links, whatever comes meanwhile', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  const { nuvra } = alice;
  await befriend(alice, 'bob');
  await befriend(bob, 'alice');
  nuvra.selectChatContact(BOB);
  await write(alice, 'bob', 'see https://example.org');
  await write(bob, 'alice', 'hello');
  const shown = (): unknown[] => nuvra.state.contactMessages.map(({ text }) => text);
  await expect.poll(shown).toEqual(['hello', 'see https://example.org']);
  const uri = `${alice.platform.files.caches}/sea.png`;
  await alice.platform.files.writeText(uri, 'waves');
  const photo = (await nuvra.file2ChatMessage(uri))!;
  await nuvra.sendMessage(BOB, photo, photo.contentType);
  await expect.poll(() => rows(bob)).toHaveLength(3);
  await nuvra.getMessages(BOB, { category: 'image' });
  expect(nuvra.state.contactMessages.map(({ _id }) => _id)).toEqual([photo._id]);
  await nuvra.getMessages(BOB, { category: 'links' });
  expect(shown()).toEqual(['see https://example.org']);
  const count = async (category: string | null): Promise<number | undefined> =>
    (await nuvra.getContactDateIndex(BOB, category))[0]?.count;
  expect([await count(null), await count('image'), await count('links')]).toEqual([3, 1, 1]);

  await goOffline(alice);
  await write(bob, 'alice', 'bye');
  await expect.poll(() => rows(bob)).toMatchObject([{}, {}, {}, { pending: 0 }]);
  alice.regainNetwork();
  await inStep(alice);
  expect(await texts(alice)).toContain('bye');
  expect(shown()).toEqual(['see https://example.org']);
  await nuvra.getMessages(BOB);
  expect(shown()).toEqual(['bye', photo.text, 'hello', 'see https://example.org']);
});

test('messages of the last days are fetched anew, and what the server does not have stays', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await inStep(alice);
  await write(bob, 'alice', 'hello');
  await expect.poll(() => texts(alice)).toEqual(['hello']);
  await alice.nuvra.ExecuteQuery(`update messages set content = 'damaged' where msg_id = 'hello'`);
  await alice.nuvra.saveSystemMessage(BOB, 'Missed call', 'incoming');
  await alice.nuvra.confirmRead(BOB, 'initial_load');
  expect(unread(alice, BOB)).toEqual([]);
  await alice.nuvra.refetchMessages(30, BOB);
  await inStep(alice);
  expect(await texts(alice)).toEqual(['hello']);
  const notes = 'select content from messages where system = 1';
  expect(rowsOf(await alice.nuvra.ExecuteQuery(notes))).toEqual([{ content: 'Missed call' }]);
  expect(unread(alice, BOB)).toEqual([]);

  await goOffline(alice);
  await alice.nuvra.refetchMessages();
  expect(await texts(alice)).toEqual(['hello']);
});

test('an account that takes over in the middle of it gets nothing of the other one', async () => {
  const town = await openTown();
  const phone = await town.signIn('bob');
  await inStep(phone);
  await write(phone, 'alice', 'from bob');
  await goOffline(phone);
  phone.nuvra.addJournal(ALICE, 'removeConversation');
  for (let index = 0; index < 600; index += 1)
    await town.server.controls.injectMessage({ sender: ALICE, receiver: BOB, contentType: 'text/plain', content: 'x' });
  phone.regainNetwork();
  await expect.poll(async () => (await rows(phone)).length, { interval: 1 }).toBeGreaterThan(1);
  await phone.nuvra.switchAccount(addressOf('carol'), PASSWORD);
  await expect.poll(() => phone.nuvra.state.accountId).toBe(addressOf('carol'));
  await inStep(phone);
  const ofCarol = `select count(*) as count from messages where account = '${addressOf('carol')}' and from_uri <> to_uri`;
  expect(rowsOf(await phone.nuvra.ExecuteQuery(ofCarol))).toEqual([{ count: 0 }]);
  expect(phone.nuvra.lookupContact(ALICE)).toBeNull();
});

test('a full phone says so, and gets what it missed once there is space', async () => {
  const town = await openTown();
  const bob = await town.signIn('bob');
  await inStep(bob);
  await goOffline(bob);
  const expected = Array.from({ length: 60 }, (_, index) => `text ${index} ${'x'.repeat(500)}`);
  for (const content of expected)
    await town.server.controls.injectMessage({ sender: ALICE, receiver: BOB, contentType: 'text/plain', content });
  const pages = rowsOf(await bob.nuvra.ExecuteQuery('pragma page_count'))[0]!['page_count'];
  await bob.nuvra.ExecuteQuery(`pragma max_page_count = ${Number(pages) + 3}`);
  bob.regainNetwork();
  await bob.shows('Not enough free space');
  await inStep(bob);
  expect((await rows(bob)).length).toBeLessThan(60);
  await bob.nuvra.ExecuteQuery('pragma max_page_count = 1000000');
  await reconnect(bob);
  expect((await texts(bob)).toSorted()).toEqual(expected.toSorted());
  expect(unread(bob, ALICE)).toHaveLength(60);
});

test('a message that nests its metadata without end arrives, and so do those after it', async () => {
  const town = await openTown();
  const [mallory, bob] = [await town.signIn('mallory'), await town.signIn('bob')];
  await inStep(bob);
  await goOffline(bob);
  const metadata = '['.repeat(7000) + ']'.repeat(7000);
  mallory.nuvra.state.account!.sendMessage(BOB, 'deep', 'text/plain', { id: 'deep', metadata });
  await write(mallory, 'bob', 'after');
  await expect.poll(() => rows(mallory)).toMatchObject([{ pending: 0 }]);
  bob.regainNetwork();
  await inStep(bob);
  expect(await texts(bob)).toEqual(['deep', 'after']);
});

test('what is fetched again replaces only what it can be read as, and what blocked people wrote stays', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  const carol = await town.signIn('carol');
  await befriend(bob, 'alice');
  await inStep(alice);
  await write(bob, 'alice', 'sealed');
  await write(carol, 'alice', 'open');
  await expect.poll(async () => (await texts(alice)).toSorted()).toEqual(['open', 'sealed']);
  await alice.nuvra.ExecuteQuery(`update messages set content = 'damaged' where msg_id = 'open'`);
  await alice.nuvra.restorePrivateKey(keysOf('mallory'));
  for (const key of await alice.platform.keyValue.keys())
    if (key.startsWith('keyArchive')) await alice.platform.keyValue.remove(key); // a phone that never had the old key
  await alice.nuvra.refetchMessages(366, BOB);
  await inStep(alice);
  expect((await texts(alice)).toSorted()).toEqual(['open', 'sealed']);
  alice.nuvra.toggleBlocked(alice.nuvra.lookupContact(addressOf('carol'))!);
  await alice.nuvra.refetchMessages(366, BOB);
  await inStep(alice);
  expect((await texts(alice)).toSorted()).toEqual(['open', 'sealed']);
});
