import { expect, onTestFinished, test, vi } from 'vitest';
import { pgpEngine } from '../phone/run/pgpEngine';
import { RawClient } from '../server/testing/RawClient';
import type { Nuvra } from '../src/core/Nuvra';
import { rowsOf } from '../src/foundation/database';
import { metadataMessage } from '../src/foundation/metadataMessage';
import { parseChunkMarker } from '../src/messaging/textChunks';
import type { Row } from '../src/platform/database';
import { addressOf, befriend, type Handset, openTown, PASSWORD, say, type Town } from './kit';
import { keysOf } from './kit/people';

const BOB = addressOf('bob');

/** Bob, as somebody who hears everything and answers nothing. */
async function listener({ server }: Town): Promise<RawClient> {
  const bob = await RawClient.connect(server, 'bob');
  await bob.register(PASSWORD, 'ear');
  return bob;
}

/** What bob reads; with a lock in front where only he can. */
async function heard(bob: RawClient, count: number): Promise<string[]> {
  const events = await bob.hears('incoming-message', count);
  return Promise.all(
    events.map(async ({ message: { content } }) => {
      const isSealed = content.startsWith('-----BEGIN PGP MESSAGE-----');
      return isSealed ? `🔒${await pgpEngine.decrypt(content, keysOf('bob').private)}` : content;
    }),
  );
}

/** The server has seen something of the message, and maybe kept quiet. */
async function reached({ server }: Town, id: string): Promise<void> {
  await expect.poll(async () => JSON.stringify(await server.controls.relayLog())).toContain(`"${id}"`);
}

const rowOf = async (nuvra: Nuvra, id: string): Promise<Row | undefined> =>
  rowsOf(await nuvra.ExecuteQuery('select * from messages where msg_id = ?', [id]))[0];

/** A new phone begins with a note to itself: what is to happen to the next text must not hit that. */
const noteIsSent = ({ nuvra }: Handset): Promise<void> =>
  expect.poll(() => rowOf(nuvra, nuvra.deviceId)).toMatchObject({ pending: 0 });

/** The ids of what the server has not confirmed. */
const waiting = async ({ nuvra }: Handset): Promise<unknown[]> =>
  rowsOf(await nuvra.ExecuteQuery('select msg_id from messages where pending = 1')).map((row) => row['msg_id']);

test('texts arrive sealed, in the order in which they were written', async () => {
  const town = await openTown();
  const bob = await listener(town);
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  // Sealing the long one takes longer.
  const texts = ['x'.repeat(4000), 'two', 'three'];
  await Promise.all(texts.map((text) => say(alice, BOB, text)));
  expect(await heard(bob, 3)).toEqual(texts.map((text) => `🔒${text}`));
});

test('a text waits for the key that it is to be sealed with, and holds up nobody else', async () => {
  const town = await openTown();
  const bob = await listener(town);
  const carol = await RawClient.connect(town.server, 'carol');
  await carol.register(PASSWORD, 'ear');
  const alice = await town.signIn('alice');
  const connection = alice.nuvra.state.connection!;
  const ask = connection.lookupPublicKey.bind(connection);
  let answer = (): void => undefined;
  vi.spyOn(connection, 'lookupPublicKey').mockImplementation((address) => {
    if (address === BOB) answer = () => ask(address);
    else ask(address);
  });
  await say(alice, BOB, 'My PIN is 4711', 'pin');
  await say(alice, carol.account, 'Hello', 'hello');
  await carol.hears('incoming-message');
  await expect.poll(() => waiting(alice)).toEqual(['pin']);
  answer();
  expect(await heard(bob, 1)).toEqual(['🔒My PIN is 4711']);
});

test('a text and a file that are forwarded in a plane leave sealed for whoever has a key, though nobody had asked', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await befriend(alice, 'carol');
  const uri = `${alice.platform.files.caches}/picked`;
  await alice.platform.files.writeText(uri, 'Passport 0815');
  const passport = (await alice.nuvra.file2ChatMessage({ uri, fileName: 'passport.txt' }, addressOf('carol')))!;
  await say(alice, addressOf('carol'), 'My PIN is 4711');
  await alice.nuvra.sendMessage(addressOf('carol'), passport, 'application/nuvra-file-transfer');
  await expect.poll(() => waiting(alice)).toEqual([]);

  alice.loseNetwork();
  alice.nuvra.forwardMessages(await alice.nuvra.getMessages(addressOf('carol')), addressOf('carol'));
  alice.nuvra.updateSelection(BOB);
  await expect.poll(() => alice.nuvra.state.selectedContacts).toEqual([BOB]);
  await alice.nuvra.shareContent();
  await expect.poll(() => waiting(alice)).toHaveLength(2);
  alice.kill();
  alice.regainNetwork();
  await alice.open();
  await expect.poll(() => waiting(alice)).toEqual([]);
  const log = JSON.stringify(await town.server.controls.relayLog());
  const files = [...new Set(log.match(/http[^"\\]+passport[^"\\]+/g))];
  expect(files).toHaveLength(2);
  const all = [log, ...(await Promise.all(files.map(async (url) => (await fetch(url)).text())))].join('');
  expect(all).not.toMatch(/PIN is 4711|Passport 0815/);
});

test('each address of a person has a key of its own, which the server is asked for', async () => {
  const town = await openTown();
  const bob = await listener(town);
  const alice = await town.signIn('alice');
  const carol = await befriend(alice, 'carol');
  carol.uris = [...carol.uris, BOB];
  await alice.nuvra.saveNuvraContact(carol.uri, carol, 'addContact');
  for (const text of ['one', 'two']) await say(alice, BOB, text);
  expect(await heard(bob, 2)).toEqual(['🔒one', '🔒two']);
});

test('another key on the server opens nothing: texts and captions stay sealed until the user has decided', async () => {
  const town = await openTown();
  const bob = await listener(town);
  const publicKey = keysOf('mallory').public;
  await town.server.controls.seedAccount({ address: addressOf('alice'), password: PASSWORD, publicKey });
  const alice = await town.signIn('alice');
  await expect.poll(() => alice.nuvra.state.showImportPrivateKeyModal).toBe(true);
  await say(alice, BOB, 'My PIN is 4711');
  const caption = { action: 'label', messageId: 'f1', value: 'My passport' };
  await alice.nuvra.sendMessage(BOB, metadataMessage('n1', caption), 'application/nuvra-message-metadata');
  expect(await heard(bob, 2)).toEqual(['🔒My PIN is 4711', `🔒${JSON.stringify(caption)}`]);
});

test('a new phone seals what is written before it has the private key', async () => {
  const town = await openTown();
  const bob = await listener(town);
  const alice = await town.newPhone('alice');
  vi.spyOn(alice.nuvra, '_keyEscrowEnsure').mockReturnValue(new Promise(() => undefined)); // on its way
  await alice.nuvra.handleSignIn(alice.address, PASSWORD);
  await alice.registered();
  await say(alice, BOB, 'My PIN is 4711');
  expect(await heard(bob, 1)).toEqual(['🔒My PIN is 4711']);
  alice.nuvra._publishedKeyFound(alice.nuvra.state.account!, null); // one false word
  await say(alice, BOB, 'Or 4712');
  expect((await heard(bob, 2))[1]).toBe('🔒Or 4712');
  expect(alice.nuvra.state.keys?.private).toBe('');
});

test('a text for somebody whose published key is damaged fails, and nobody can read it on its way', async () => {
  const town = await openTown();
  const publicKey = keysOf('bob').public.replace(/\n[^]{60}/, '\n');
  await town.server.controls.seedAccount({ address: BOB, password: PASSWORD, publicKey });
  const alice = await town.signIn('alice');
  alice.nuvra.selectChatContact(BOB);
  await say(alice, BOB, 'My PIN is 4711', 'pin');
  await expect.poll(() => alice.nuvra._shownMessage('pin')).toMatchObject({ failed: true, pending: false });
  expect(JSON.stringify(await town.server.controls.relayLog())).not.toContain('PIN is 4711');
});

test('who has no key yet can write though the server never says whether it keeps one', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const town = await openTown({ withoutKeys: ['alice'] });
  const bob = await listener(town);
  await town.server.controls.disturbRequests({ request: 'account-fetch-private-key', reason: '500 Server error' });
  const alice = await town.signIn('alice');
  await say(alice, BOB, 'Hello', 'hello');
  await expect.poll(() => alice.nuvra.state.keyStatus.existsOnServer).toBe(false);
  expect(await waiting(alice)).toContain('hello');
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await heard(bob, 1)).toEqual(['Hello']);
});

test('where the server names no published keys, a new account can write, and a new phone gets the pair of the old one', async () => {
  const town = await openTown({ withoutKeys: ['alice'] });
  const bob = await listener(town);
  const old = await town.signIn('carol');
  await expect.poll(() => old.nuvra._keyStoreGet().escrow.state).toBe('present');
  await town.server.controls.disturbRequests({ request: 'account-check-if-key-exists', reason: '501 Not implemented' });
  const [alice, carol] = [await town.signIn('alice'), await town.signIn('carol', { phone: 'tablet', isNew: true })];
  for (const phone of [alice, carol]) await say(phone, BOB, 'Hello');
  expect(await heard(bob, 2)).toEqual(['🔒Hello', '🔒Hello']);
  expect(carol.nuvra.state.keys?.private.trim()).toBe(keysOf('carol').private.trim());
});

test('a text written as the app was closed stands in the list of contacts after the next start', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const contact = await befriend(alice, 'bob');
  await alice.nuvra.saveNuvraContact(BOB, Object.assign(contact, { timestamp: new Date(2020, 1) }), 'lookup');
  alice.loseNetwork();
  vi.spyOn(alice.nuvra, 'saveOutgoingChatUri').mockResolvedValue(); // it comes no further
  await say(alice, BOB, 'See you');
  alice.kill();
  alice.regainNetwork();
  await alice.open();
  await expect.poll(() => alice.nuvra.lookupContact(BOB)?.lastMessage).toBe('See you');
});

test('a text that is deleted while it is being sealed does not leave any more', async () => {
  const town = await openTown();
  const bob = await listener(town);
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  const { encrypt } = alice.platform.pgp;
  let seal = (): void => undefined;
  const sealing = vi.spyOn(alice.platform.pgp, 'encrypt').mockImplementationOnce(async (...given) => {
    await new Promise<void>((go) => (seal = go));
    return encrypt(...given);
  });
  await say(alice, BOB, 'a slip of the finger', 'slip');
  await expect.poll(() => sealing.mock.calls.length).toBe(1);
  await alice.nuvra.deleteMessage('slip', BOB, true);
  seal();
  await say(alice, BOB, 'hello');
  expect(await heard(bob, 1)).toEqual(['🔒hello']);
});

test('what was written without a network leaves once, in order, after the app was killed', async () => {
  const town = await openTown();
  const bob = await listener(town);
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.canSend()).toBe(false);
  for (const text of ['one', 'two', 'three']) expect(await say(alice, BOB, text)).toBe(true);
  alice.kill();
  await alice.open();
  alice.regainNetwork();
  await alice.registered();
  expect(await heard(bob, 3)).toEqual(['🔒one', '🔒two', '🔒three']);
  await expect.poll(() => waiting(alice)).toEqual([]);
});

test('what the server can not take for a moment leaves once, in order, as soon as it can', async () => {
  const town = await openTown();
  const bob = await listener(town);
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  await noteIsSent(alice);
  const { calmDown, disturbRequests } = town.server.controls;
  await disturbRequests({ request: 'account-send-message', reason: '503 Service Unavailable' });
  for (const text of ['one', 'two', 'three']) await say(alice, BOB, text, text);
  await reached(town, 'three');
  await calmDown();
  expect(await heard(bob, 3)).toEqual(['🔒one', '🔒two', '🔒three']);
  await expect.poll(() => waiting(alice)).toEqual([]);
});

test('what was written while the server was down arrives once, and only the two can read it', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(alice, 'bob');
  await town.server.controls.goDown();
  await expect.poll(() => alice.nuvra.canSend()).toBe(false);
  await say(alice, BOB, 'see you at noon', 'later');
  await alice.reopen();
  await town.server.controls.comeBack();
  await expect.poll(() => rowOf(bob.nuvra, 'later')).toMatchObject({ content: 'see you at noon' });
  await expect.poll(() => rowOf(alice.nuvra, 'later')).toMatchObject({ state: 'delivered' });
  expect(bob.nuvra.lookupContact(alice.address)?.unread).toEqual(['later']);
  const relayed = JSON.stringify(await town.server.controls.relayLog());
  expect(relayed).toContain('-----BEGIN PGP MESSAGE-----');
  expect(relayed).not.toContain('see you at noon');
});

test.each<[string, (alice: Handset, town: Town) => Promise<void>]>([
  [
    'the line is cut',
    async ({ address, nuvra }, { server }) => {
      await server.controls.cutSockets(address);
      await expect.poll(() => nuvra.canSend()).toBe(false);
    },
  ],
  [
    'its writer signs out and in',
    async (alice) => {
      alice.nuvra.logout();
      await alice.nuvra.handleSignIn(alice.address, PASSWORD);
    },
  ],
])('a text that the server did not answer arrives once, though %s', async (_, interrupt) => {
  const town = await openTown();
  const bob = await listener(town);
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  await noteIsSent(alice);
  await town.server.controls.disturbMessages({ contentType: 'text/plain', on: 'sending', what: 'drop', times: 1 });
  await say(alice, BOB, 'first', 'm1');
  await reached(town, 'm1');
  await interrupt(alice, town);
  await alice.registered();
  await say(alice, BOB, 'second');
  expect(await heard(bob, 2)).toEqual(['🔒first', '🔒second']);
});

/** Of seven parts. */
const LONG = Array.from({ length: 2500 }, (_, line) => `line ${line}`).join('\n');

async function heardLong(bob: RawClient): Promise<string> {
  const parts = (await heard(bob, 7)).map((part) => parseChunkMarker(part.replace('🔒', ''))!);
  expect(new Set(parts.map(({ gid }) => gid)).size).toBe(1);
  return parts
    .sort((one, other) => one.idx - other.idx)
    .map(({ body }) => body)
    .join('');
}

test('a long text that is cut off in the middle arrives whole, each part once', async () => {
  const town = await openTown();
  const bob = await listener(town);
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  await noteIsSent(alice);
  await town.server.controls.disturbMessages({ contentType: 'text/plain', on: 'sending', what: 'drop', times: 2 });
  await say(alice, BOB, LONG, 'the-long-one');
  await bob.hears('incoming-message', 5);
  expect(await waiting(alice)).toEqual(['the-long-one']);
  await town.server.controls.cutSockets(alice.address);
  await expect.poll(() => alice.nuvra.canSend()).toBe(false);
  await alice.registered();
  expect(await heardLong(bob)).toBe(LONG);
  await expect.poll(() => waiting(alice)).toEqual([]);
});

test('a long text goes on after the app was killed, though its beginning was delivered meanwhile', async () => {
  const town = await openTown();
  const bob = await listener(town);
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  await noteIsSent(alice);
  const { calmDown, disturbMessages } = town.server.controls;
  await disturbMessages({ contentType: 'text/plain', on: 'sending', what: { delayMs: 0 }, times: 1 });
  await disturbMessages({ contentType: 'text/plain', on: 'sending', what: 'drop' });
  await say(alice, BOB, LONG, 'the-long-one');
  const [first] = await bob.hears('incoming-message');
  alice.kill();
  const { message_id, timestamp } = first!.message;
  const receipt = { account: BOB, receiver: alice.address, message_id, timestamp, state: 'delivered' } as const;
  await bob.ask('account-send-disposition-notification', receipt);
  await calmDown();
  await alice.open();
  expect(await heardLong(bob)).toBe(LONG);
  await expect.poll(() => waiting(alice)).toEqual([]);
});

test('a long text is one message for both sides, under one id', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const bob = await town.signIn('bob');
  await befriend(alice, 'bob');
  const text = 'So much to say. '.repeat(700);
  await say(alice, BOB, text, 'the-long-one');
  await expect.poll(() => rowOf(bob.nuvra, 'the-long-one')).toMatchObject({ content: text, direction: 'incoming' });
  await expect
    .poll(() => rowOf(alice.nuvra, 'the-long-one'))
    .toMatchObject({ state: 'delivered', pending: 0, sent: 1 });
  const { rows } = await bob.nuvra.ExecuteQuery(`select msg_id from messages where from_uri = ?`, [alice.address]);
  expect(rows.length).toBe(1);
});

test('a text to somebody who does not exist fails, and stays failed', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const { nuvra } = alice;
  await say(alice, 'nobody@alpha.test', 'anybody there?', 'm');
  await expect.poll(() => rowOf(nuvra, 'm')).toMatchObject({ state: 'failed', pending: 0, received: 0 });
  await nuvra.sendPendingMessages();
  expect(await nuvra.updateMessageState('m', 'displayed', 'test')).toBe(true);
  expect(await nuvra.updateMessageState('m', 'failed', 'test')).toBe('stale');
});

test('a text to a domain that does not exist fails at once, and its writer reads why', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await town.server.controls.disturbRequests({ request: 'account-send-message', reason: '503 DNS lookup error' });
  alice.nuvra.selectChatContact('bob@nowhere.test');
  await say(alice, 'bob@nowhere.test', 'Hello', 'm');
  await expect.poll(() => alice.nuvra._shownMessage('m')).toMatchObject({ failed: true, pending: false });
  await expect.poll(() => alice.text()).toContain('Domain not found');
});

test('thirty texts arrive once and in order, though the app is killed and the line cut all the time', async () => {
  const town = await openTown();
  const bob = await listener(town);
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  const texts = Array.from({ length: 30 }, (_, index) => `text ${index}`);
  for (const [index, text] of texts.entries()) {
    expect(await say(alice, BOB, text)).toBe(true);
    if (index % 7 === 3) {
      alice.kill();
      await alice.open();
    } else if (index % 5 === 2) await town.server.controls.cutSockets(alice.address);
  }
  await alice.registered();
  await expect.poll(() => waiting(alice)).toEqual([]);
  expect(await heard(bob, 30)).toEqual(texts.map((text) => `🔒${text}`));
});

test('notes to oneself are sealed before there is a contact for oneself, and long texts tell that they were', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  await noteIsSent(alice);
  const own = alice.nuvra.lookupContact(alice.address);
  if (own) own.publicKey = null;
  await say(alice, alice.address, 'remember', 'note');
  await say(alice, BOB, 'x '.repeat(4000), 'long');
  for (const id of ['note', 'long'])
    await expect.poll(() => rowOf(alice.nuvra, id)).toMatchObject({ pending: 0, encrypted: 1 });
  expect(JSON.stringify(await town.server.controls.relayLog())).not.toContain('remember');
});
