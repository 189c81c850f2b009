import { expect, test, vi } from 'vitest';
import type { Contact } from '../src/contacts/contact';
import type { Value } from '../src/platform/database';
import { keysOf } from './kit/people';
import { type OfflineAccount, offlineAccount } from './offlineAccount';

const [ANN, BOB, DAVE] = ['ann@alpha.test', 'bob@alpha.test', 'dave@alpha.test'];
const MOTHER = '+31201234567';

type Card = Record<string, Value> & { uri: string };

async function withContacts(...cards: Card[]): Promise<OfflineAccount> {
  const phone = await offlineAccount();
  for (const card of cards)
    await phone.insert('contacts', { contact_id: `id of ${card.uri}`, name: card.uri, ...card });
  await phone.nuvra.loadNuvraContacts('test');
  await expect.poll(() => phone.nuvra.state.contactsLoaded).toBe(true);
  return phone;
}

/** As after the next start. */
async function known({ nuvra }: OfflineAccount): Promise<Pick<Contact, 'uri' | 'uris' | 'deletedTimestamp'>[]> {
  await nuvra.dedupeContactsByUri();
  await nuvra.loadNuvraContacts('restart', true);
  return nuvra.state.allContacts.toSorted((one, other) => one.uri.localeCompare(other.uri));
}

test('deleting a contact deletes neither another one that lists the same address, nor its conversation', async () => {
  const phone = await withContacts({ uri: MOTHER, name: 'Mother' }, { uri: 'echo@alpha.test', uris: MOTHER });
  const { message, nuvra, values } = phone;
  await message('m1', MOTHER);
  await message('e1', 'echo@alpha.test');
  await nuvra.softDeleteContacts(['echo@alpha.test']);
  expect((await known(phone)).map(({ deletedTimestamp }) => Boolean(deletedTimestamp))).toEqual([false, true]);
  await nuvra.hardDeleteContacts(['echo@alpha.test']);
  expect(await values('select msg_id from messages where deleted is not 1')).toEqual(['m1']);
  await nuvra.softDeleteContacts([MOTHER]);
  expect(nuvra.lookupContact(MOTHER)).toMatchObject({ name: 'Mother', deletedTimestamp: expect.any(String) });
});

test('a card that gets the address of another one takes over what that had, before it goes', async () => {
  const phone = await withContacts(
    { uri: BOB, public_key: keysOf('bob').public, tags: 'blocked,family', unread_messages: 'm1' },
    { uri: DAVE, public_key: keysOf('carol').public, tags: 'work' },
  );
  const { nuvra } = phone;
  await nuvra.saveContactByUser({ uri: BOB, displayName: 'Dave' }, nuvra.lookupContact(DAVE));
  await expect.poll(() => nuvra.state.allContacts).toHaveLength(1);
  const [dave, ...others] = await known(phone);
  expect(others).toEqual([]);
  expect(dave).toMatchObject({ uri: BOB, name: 'Dave', publicKey: keysOf('bob').public, unread: ['m1'] });
  expect(nuvra.isBlockedUri(BOB)).toBe(true);
});

test('what is being written to somebody stays there when their address changes', async () => {
  const { nuvra } = await withContacts({ uri: BOB });
  nuvra._drafts.set(BOB, { text: 'Half a', replyingTo: null });
  await nuvra.saveContactByUser({ uri: 'bob@work.test', displayName: 'Bob' }, nuvra.lookupContact(BOB));
  expect([...nuvra._drafts]).toEqual([['bob@work.test', { text: 'Half a', replyingTo: null }]]);
});

test('a key stays with its address', async () => {
  const phone = await withContacts({ uri: BOB, uris: 'bob@work.test', public_key: keysOf('bob').public });
  const { nuvra } = phone;
  const [own, other] = [keysOf('bob').public, keysOf('carol').public];
  await nuvra.savePublicKey('bob@work.test', other);
  expect(nuvra.lookupContact(BOB)?.publicKey).toBe(own);

  const lookupPublicKey = vi.fn((uri: string) => void nuvra.publicKeyReceived({ uri, publicKey: other }));
  nuvra.setState({
    connection: { state: 'ready', lookupPublicKey, close: vi.fn(), removeAllListeners: vi.fn() } as never,
  });
  expect(await nuvra._publicKeyOf('bob@work.test')).toBe(other.trim());
  await nuvra.saveContactByUser({ uri: 'bob@work.test', displayName: 'Bob' }, nuvra.lookupContact(BOB));
  expect(await nuvra._publicKeyOf('bob@work.test')).toBe(other.trim());
  // The text need not wait until its key is stored; a restart finds only what is.
  await expect.poll(() => phone.values('select public_key from contacts')).toEqual([other.trim()]);
  expect((await known(phone))[0]).toMatchObject({ uri: 'bob@work.test', publicKey: other.trim() });
});

test('who is kept after a merge has the unread messages and the latest text, and whoever is revived the own address', async () => {
  const phone = await withContacts(
    { uri: ANN, unread_messages: 'a1', last_message: 'old', last_message_id: 'a1', timestamp: 1 },
    { uri: BOB, unread_messages: 'b1', last_message: 'new', last_message_id: 'b1', timestamp: 5 },
  );
  const { message, nuvra } = phone;
  for (const id of ['a0', 'a1']) await message(id, ANN);
  await message('b1', BOB);
  await nuvra.mergeContacts([ANN, BOB]);
  expect(await known(phone)).toMatchObject([{ uri: ANN, uris: [BOB], unread: ['a1', 'b1'], lastMessage: 'new' }]);
  await nuvra.loadGraveyardContacts();
  await nuvra.restoreGraveyardContacts([BOB]);
  await expect.poll(() => nuvra.lookupContact(ANN)?.uris).not.toContain(BOB);
  expect(await known(phone)).toMatchObject([
    { uri: ANN, unread: ['a1'] },
    { uri: BOB, unread: ['b1'] },
  ]);
});
