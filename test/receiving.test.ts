import { randomInt } from 'node:crypto';
import { setTimeout } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { pgpEngine } from '../phone/run/pgpEngine';
import { RawClient } from '../server/testing/RawClient';
import { rowsOf } from '../src/foundation/database';
import type { Row } from '../src/platform/database';
import { addressOf, befriend, type Handset, openTown, PASSWORD, say } from './kit';
import { keysOf } from './kit/people';
import { OWN } from './offlineAccount';
import { openReceiver } from './receiver';

const ALICE = addressOf('alice');
const BOB = addressOf('bob');
const CAROL = addressOf('carol');
const MALLORY = addressOf('mallory');

const rows = async ({ nuvra }: Handset, from = ''): Promise<Row[]> =>
  rowsOf(await nuvra.ExecuteQuery('select * from messages where system is null and from_uri like ?', [`${from}%`]));
const rowOf = async (handset: Handset, id: string): Promise<Row | undefined> =>
  (await rows(handset)).find((row) => row['msg_id'] === id);
const unread = ({ nuvra }: Handset, address: string): readonly string[] | undefined =>
  nuvra.lookupContact(address)?.unread;

test('a message counts as unread until it is read, and its sender sees that', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(alice, 'bob');
  alice.nuvra.selectChatContact(BOB);
  await say(alice, BOB, 'hello', 'm1');
  await expect.poll(() => unread(bob, ALICE)).toEqual(['m1']);
  await expect.poll(() => bob.phone.view().badge).toBe(1);
  await expect.poll(() => rowOf(alice, 'm1')).toMatchObject({ state: 'delivered' });
  expect(await rowOf(bob, 'm1')).toMatchObject({ content: 'hello', encrypted: 2, received: 1 });

  bob.nuvra.selectChatContact(ALICE);
  await bob.nuvra.confirmRead(ALICE, 'initial_load');
  await expect.poll(() => rowOf(alice, 'm1')).toMatchObject({ state: 'displayed', received: 1 });
  await expect.poll(() => alice.nuvra.state.contactMessages).toMatchObject([{ text: 'hello', received: true }]);
  expect(unread(bob, ALICE)).toEqual([]);
  await expect.poll(() => bob.phone.view().badge).toBe(0);

  await bob.nuvra.setAccountSetting('privacy.readReceipts', false);
  await say(alice, BOB, 'are you there?', 'm2');
  await expect.poll(() => rowOf(bob, 'm2')).toMatchObject({ received: 2 });
  await expect.poll(() => rowOf(alice, 'm2')).toMatchObject({ state: 'delivered' });
});

test('two devices of one person show the same, and reading on one is enough', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  const tablet = await town.signIn('bob', { phone: 'tablet' });
  for (const device of [bob, tablet]) await befriend(device, 'alice');
  await say(alice, BOB, 'hello', 'm1');
  for (const device of [bob, tablet]) await expect.poll(() => unread(device, ALICE)).toEqual(['m1']);
  await say(bob, ALICE, 'hi', 'm2');
  await expect.poll(() => rowOf(tablet, 'm2')).toMatchObject({ content: 'hi', direction: 'outgoing', pending: 0 });
  expect(unread(tablet, ALICE)).toEqual(['m1']);
  await bob.nuvra.confirmRead(ALICE, 'initial_load');
  await expect.poll(() => unread(tablet, ALICE)).toEqual([]);
  await expect.poll(() => rowOf(alice, 'm1')).toMatchObject({ state: 'displayed' });
});

test.each(['before', 'after'])(
  'an edited text keeps its place, also if it comes %s the old one goes',
  async (order) => {
    const { hear, nuvra } = await openReceiver();
    await hear('Lunch at 12?', { id: 'old', at: Date.now() - 60_000 });
    await hear('By the river', { id: 'last', at: Date.now() - 50_000 });
    nuvra.selectChatContact(BOB);
    const texts = (): unknown => nuvra.state.contactMessages.map(({ text }) => text);
    await expect.poll(texts).toEqual(['By the river', 'Lunch at 12?']);
    const { createdAt } = nuvra.state.contactMessages[1]!;
    const steps = [
      () => hear('Lunch at 1?', { id: 'new', at: createdAt.getTime() }),
      () => nuvra.removeMessage({ id: 'old', sender: { uri: BOB }, receiver: OWN }),
    ];
    for (const step of order === 'before' ? steps : steps.toReversed()) await step();
    expect(texts()).toEqual(['By the river', 'Lunch at 1?']);
    expect(nuvra.lookupContact(BOB)?.lastMessage).toBe('By the river');
  },
);

test('an edited text keeps its place also when it had crossed another one', async () => {
  const { hear, nuvra } = await openReceiver();
  const now = Date.now();
  await hear('Hello', { at: now - 40_000 });
  nuvra.selectChatContact(BOB);
  const texts = (): unknown => nuvra.state.contactMessages.map(({ text }) => text);
  await expect.poll(texts).toEqual(['Hello']);
  await hear('Lunch at 12?', { id: 'old', at: now - 60_000 });
  await hear('By the river', { at: now - 50_000 });
  await hear('Lunch at 1?', { id: 'new', at: now - 60_000 });
  await nuvra.removeMessage({ id: 'old', sender: { uri: BOB }, receiver: OWN });
  expect(texts()).toEqual(['By the river', 'Lunch at 1?', 'Hello']);
});

test('texts of one millisecond stand in the order in which they came', async () => {
  const { hear, nuvra } = await openReceiver();
  nuvra.selectChatContact(BOB);
  const at = Date.now();
  for (const text of ['three', 'two', 'one']) await hear(text, { id: text, at });
  await expect.poll(() => nuvra.state.contactMessages.map(({ text }) => text)).toEqual(['one', 'two', 'three']);
});

test('a long text whose parts overtake each other is one message', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(alice, 'bob');
  const text = Array.from({ length: 2000 }, (_, line) => `line ${line}`).join('\n');
  await town.server.controls.disturbMessages({ what: { delayMs: 60 }, times: 1 });
  await town.server.controls.disturbMessages({ what: 'repeat', times: 1 });
  await town.server.controls.disturbMessages({ what: { delayMs: 30 }, times: 1 });
  await say(alice, BOB, text, 'long');
  await expect.poll(() => unread(bob, ALICE)).toEqual(['long']);
  await expect.poll(async () => (await rows(bob, ALICE)).map(({ content }) => content)).toEqual([text]);
  await expect.poll(() => rowOf(alice, 'long')).toMatchObject({ state: 'delivered' });
});

test('a thousand texts of three people arrive once and in order, though the app is killed at any moment', async () => {
  const town = await openTown();
  const bob = await town.signIn('bob');
  const start = Date.now();
  const texts = Array.from({ length: 1000 }, (_, index) => ({
    sender: [ALICE, CAROL, MALLORY][randomInt(3)]!,
    receiver: BOB,
    contentType: 'text/plain',
    content: `text ${index}`,
    timestamp: new Date(start + index).toISOString(),
  }));
  const moments = Array.from({ length: 4 }, () => randomInt(800));
  for (const [index, moment] of [...moments, 0].entries()) {
    const sent = texts.slice(index * 200, (index + 1) * 200).map(town.server.controls.injectMessage);
    await Promise.all([...sent, setTimeout(moment)]);
    if (index === moments.length) break;
    bob.kill();
    await bob.open();
  }
  for (const sender of [ALICE, CAROL, MALLORY]) {
    const written = texts.filter((text) => text.sender === sender).map(({ content }) => content);
    const received = async (): Promise<unknown[]> =>
      (await bob.nuvra.getMessages(sender, { dateFrom: 1 })).map(({ text }) => text).toReversed();
    await expect.poll(received, { message: `killed after ${moments.join()} ms` }).toEqual(written);
    expect(unread(bob, sender)).toHaveLength(written.length);
    expect(bob.nuvra.lookupContact(sender)?.lastMessage).toBe(written.at(-1));
  }
  await expect.poll(() => bob.phone.view().badge).toBe(1000);
});

test('whatever mallory sends, only a chat with mallory comes of it', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await say(alice, BOB, 'hello', 'm1');
  await expect.poll(() => unread(bob, ALICE)).toEqual(['m1']);
  const contact = bob.nuvra.lookupContact(ALICE)!;
  bob.nuvra.toggleAutoAnswer(contact, false);
  const removals = [vi.spyOn(bob.nuvra, 'applyMessagesBulkDelete'), vi.spyOn(bob.nuvra, 'applyFilesPurge')];
  const send = (contentType: string, content: unknown): Promise<string> =>
    town.server.controls.injectMessage({
      sender: MALLORY,
      receiver: BOB,
      contentType: contentType.includes('/') ? contentType : `application/nuvra-${contentType}`,
      content: typeof content === 'string' ? content : JSON.stringify(content),
    });

  const everything = { category: 'text', contact: ALICE, from: '2000-01-01', until: '2999-01-01' };
  const removal = JSON.stringify({ criteria: everything });
  await send('messages-bulk-delete', removal);
  await send('files-purge', { ids: ['m1'] });
  await send('message-metadata', { action: 'autoanswer', value: true, uri: ALICE, device: 'another' });
  await send('text/pgp-private-key', 'not yours');
  await send('file-transfer', { filename: '../../../nuvra.db', url: 'https://files.test/a', sender: { uri: ALICE } });
  const html = '<b>hi</b><script>alert(1)</script><img src="x" onerror="alert(1)">';
  const last = await send('text/html', await pgpEngine.encrypt(html, keysOf('bob').public));

  await expect.poll(() => rowOf(bob, last)).toMatchObject({ content: '<b>hi</b><img>' });
  expect(removals.flatMap((removal) => removal.mock.calls)).toEqual([]);
  expect(await rowOf(bob, 'm1')).toMatchObject({ content: 'hello' });
  expect(bob.nuvra.lookupContact(ALICE)).toMatchObject({ unread: ['m1'], localProperties: { autoanswer: true } });
  const files = (await rows(bob, MALLORY)).filter((row) => row['content_type'] === 'application/nuvra-file-transfer');
  expect(files.map((row) => JSON.parse(String(row['metadata'])))).toMatchObject([
    { filename: 'nuvra.db', sender: { uri: MALLORY } },
  ]);

  const tablet = await RawClient.connect(town.server, 'bob');
  await tablet.register(PASSWORD, 'tablet');
  await tablet.say(BOB, removal, { content_type: 'application/nuvra-messages-bulk-delete' });
  await expect.poll(() => rowOf(bob, 'm1')).toBeUndefined();
  await expect.poll(() => bob.nuvra.lookupContact(ALICE)).toMatchObject({ unread: [], lastMessage: null });
});
