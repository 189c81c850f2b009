import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { type OfflineAccount, offlineAccount, OWN, takeOver } from '../../test/offlineAccount';
import type { Value } from '../platform/database';
import type { Contact } from './contact';
import type { SaveReason } from './saveReasons';

const BOB = 'bob@alpha.test';
const STORED =
  "select json_array(contact_id, uri, name, tags, unread_messages, public_key) from contacts where account = '";

async function accountWith(...rows: Record<string, Value>[]): Promise<OfflineAccount> {
  const account = await offlineAccount();
  for (const row of rows) await account.insert('contacts', row);
  await account.nuvra.loadNuvraContacts('test');
  return account;
}
const made = ({ nuvra }: OfflineAccount, address: string, more: Partial<Contact> = {}): Contact =>
  Object.assign(nuvra.newContact(address)!, more);
const stored = async ({ values }: OfflineAccount, account = OWN): Promise<unknown[]> =>
  (await values(`${STORED}${account}' order by contact_id`)).map((row) => JSON.parse(String(row)));

test('an address that was removed for good comes back by no save', async () => {
  const account = await accountWith({ contact_id: 'b', uri: BOB, name: 'Bob', deleted: 1 });
  const { nuvra } = account;
  await nuvra.saveNuvraContact(BOB, made(account, BOB), 'journal');
  nuvra.lookupContact(BOB, true, true);
  await nuvra.saveNuvraContact(BOB, null, 'saveHistory');
  expect(await stored(account)).toEqual([['b', BOB, 'Bob', null, null, null]]);
  expect(nuvra.state.allContacts).toEqual([]);
  expect(nuvra.lookupContact(BOB)).toBeNull();
});

test('a record made without knowing the stored contact takes nothing away from it', async () => {
  const row = { contact_id: 'b', uri: 'Bob@Alpha.test', name: 'Bob the builder', tags: 'favorite', public_key: 'KEY' };
  const account = await accountWith({ ...row, unread_messages: '1,2', uris: 'bob@beta.test' });
  const { nuvra } = account;
  const stranger = made(account, BOB, { unread: ['3'], tags: ['Calls', 'history'] });
  await nuvra.saveNuvraContact(BOB, stranger, 'saveHistory');
  expect(await stored(account)).toEqual([['b', BOB, 'Bob the builder', 'calls,favorite', '3,1,2', 'KEY']]);
  await expect.poll(() => nuvra.lookupContact('bob@beta.test')?.unread).toEqual(['3', '1', '2']);
  expect(nuvra.state.allContacts).toHaveLength(1);
});

test('a call that ends takes back nothing that came in while it ran', async () => {
  const account = await accountWith({ contact_id: 'b', uri: BOB, tags: 'messages', unread_messages: '0' });
  const { nuvra } = account;
  const callContact = { ...nuvra.lookupContact(BOB)! };
  await nuvra.loadNuvraContacts('merge', true);
  for (const id of ['1', '2', '3']) {
    const sender = nuvra.lookupContact(BOB)!;
    Object.assign(sender, { unread: [...sender.unread, id], lastMessageId: id, localProperties: { autoanswer: true } });
    await nuvra.saveNuvraContact(BOB, sender, 'saveIncomingMessage');
  }
  const localProperties = { ...callContact.localProperties, zrtp: 'secret' };
  Object.assign(callContact, { tags: ['calls', 'messages'], unread: ['1'], lastCallId: 'c', localProperties });
  await nuvra.saveNuvraContact(BOB, callContact, 'calls');
  const bob = { tags: ['messages', 'calls'], unread: ['1', '2', '3'], lastMessageId: '3', lastCallId: 'c' };
  expect(nuvra.lookupContact(BOB)).toMatchObject({ ...bob, localProperties: { autoanswer: true, zrtp: 'secret' } });
  expect(await account.values('select unread_messages from contacts')).toEqual(['1,2,3']);
});

test('two saves at a time of somebody new make one contact', async () => {
  const account = await accountWith();
  const { nuvra } = account;
  await Promise.all(
    ['1', '2'].map((id) => nuvra.saveNuvraContact(BOB, made(account, BOB, { unread: [id] }), 'lookup')),
  );
  expect(await stored(account)).toEqual([[expect.any(String), BOB, 'Bob', '', '2,1', '']]);
  await expect.poll(() => nuvra.state.allContacts.map(({ uri }) => uri)).toEqual([BOB]);
});

test('who is written to under a further address keeps the main one', async () => {
  const account = await accountWith({ contact_id: 'b', uri: BOB, uris: 'bob@beta.test' });
  const { nuvra } = account;
  const message = { _id: '1', key: '1', text: 'hi', createdAt: new Date(), metadata: {}, user: {} };
  const written = { ...message, direction: 'outgoing', contentType: 'text/plain' } as const;
  await nuvra.saveOutgoingChatUri('bob@beta.test', written);
  expect(nuvra.lookupContact(BOB)).toMatchObject({ uri: BOB, uris: ['bob@beta.test'], lastMessage: 'hi' });
});

test('only a wish to delete it clears a public key', async () => {
  const account = await accountWith({ contact_id: 'b', uri: BOB, name: 'Bob', public_key: 'KEY' });
  const { nuvra } = account;
  const keyAfter = async (origin: SaveReason): Promise<unknown> => {
    await nuvra.saveNuvraContact(BOB, Object.assign(nuvra.lookupContact(BOB)!, { publicKey: ' ' }), origin);
    return ((await stored(account)) as string[][])[0]![5]?.trim();
  };
  expect(await keyAfter('editContact')).toBe('KEY');
  expect(await keyAfter('deletePublicKey')).toBe('');
});

test('a blocked contact is no favourite any more, and an outdated record does not undelete it', async () => {
  const account = await accountWith({ contact_id: 'b', uri: BOB, name: 'Bob', tags: 'favorite' });
  const { nuvra } = account;
  expect(nuvra.state.favoriteUris).toEqual([BOB]);
  const outdated = { ...nuvra.lookupContact(BOB)!, tags: ['Favorite', 'muted', 'blocked', 'bypassdnd'] };
  await nuvra.softDeleteContacts([BOB]);
  await nuvra.saveNuvraContact(BOB, outdated, 'calls');
  expect(await stored(account)).toEqual([['b', BOB, 'Bob', 'blocked', '', '']]);
  await expect.poll(() => nuvra.state).toMatchObject({ favoriteUris: [], blockedUris: [BOB] });
  expect(nuvra.lookupContact(BOB)?.deletedTimestamp).toBeTruthy();
});

test('who is saved just before another account signs in stays with the account that saved them', async () => {
  const account = await offlineAccount();
  const { nuvra } = account;
  const saving = nuvra.saveNuvraContact(BOB, made(account, BOB), 'lookup');
  const next = await takeOver(nuvra, 'carol@alpha.test');
  await next.loadNuvraContacts('test');
  await saving;
  expect(await stored(account)).toEqual([expect.arrayContaining([BOB])]);
  expect(await stored(account, 'carol@alpha.test')).toEqual([]);
});

test.each([
  ['Alice in Wonderland', 'Alice in Wonderland'],
  ['Myself', 'Alice'],
  [OWN.toUpperCase(), 'Alice'],
])('the own contact named %s leaves the account with the name %s', async (name, displayName) => {
  const account = await accountWith();
  await changeState(account.nuvra, { displayName: 'Alice' });
  await account.nuvra.saveNuvraContact(OWN, made(account, OWN, { name, email: 'a@mail.test' }), 'editContact');
  await expect.poll(() => account.nuvra.state).toMatchObject({ displayName, email: 'a@mail.test' });
});

test.each([
  ['active', 'saveIncomingMessage', [], [[BOB, 0]]],
  ['active', 'journal', [], []],
  ['active', 'addressbook-import', ['1'], [[BOB, 1]]],
  ['background', 'saveIncomingMessage', ['1'], []],
] as const)('with the app %s, "%s" with unread %j tells the phone %j', async (appState, origin, unread, told) => {
  const account = await accountWith();
  await changeState(account.nuvra, { appState });
  vi.spyOn(account.nuvra, 'updateTotalUnread').mockReturnValue();
  const tell = vi.spyOn(account.nuvra, '_nativeSetUnread');
  await account.nuvra.saveNuvraContact(BOB, made(account, BOB, { unread: [...unread] }), origin);
  expect(tell.mock.calls).toEqual(told);
});

test('many contacts are inserted at once, and those that are there stay as they are', async () => {
  const account = await accountWith({ contact_id: 'b', uri: BOB, name: 'Bob' });
  const items = [BOB, 'carol@alpha.test'].map((uri, place) => ({
    uri,
    contact: made(account, uri, { id: 'bc'[place]!, name: 'New' }),
  }));
  expect(await account.nuvra._bulkInsertContacts(items)).toBe(true);
  expect(await account.values('select name from contacts order by contact_id')).toEqual(['Bob', 'New']);
});

test('of changes that follow each other while earlier ones are being written, the last one stays', async () => {
  const account = await accountWith({ contact_id: 'b', uri: BOB });
  const { nuvra } = account;
  const saves: Promise<boolean>[] = [];
  const change = (lastMessage: string): void => {
    const contact = Object.assign(nuvra.lookupContact(BOB)!, { lastMessage });
    saves.push(nuvra.saveNuvraContact(BOB, contact, 'saveOutgoingChat'));
  };
  const during: [statement: RegExp, changes: string[]][] = [
    [/^update contacts/i, ['two', 'three']],
    [/^select \* from contacts/i, ['four']],
  ];
  const query = nuvra.ExecuteQuery;
  vi.spyOn(nuvra, 'ExecuteQuery').mockImplementation((text, values) => {
    if (during[0]?.[0].test(text.trim())) during.shift()![1].forEach(change);
    return query(text, values);
  });
  change('one');
  await expect.poll(() => saves).toHaveLength(4);
  await Promise.all(saves);
  expect(nuvra.lookupContact(BOB)?.lastMessage).toBe('four');
  expect(await account.values('select last_message from contacts')).toEqual(['four']);
});

test('who is blocked, renamed or added on a full phone is shown as before, and stays as chosen once there is space', async () => {
  const account = await accountWith({ contact_id: 'b', uri: BOB, name: 'Bob', tags: 'favorite' });
  const { nuvra } = account;
  const notice = vi.spyOn(nuvra, 'postSystemNotification');
  const bob = (): Contact => nuvra.lookupContact(BOB)!;
  await account.values(
    `create temp trigger full before update on contacts begin select raise(abort, 'No space left'); end`,
  );
  await account.values(
    `create temp trigger none before insert on contacts begin select raise(abort, 'No space left'); end`,
  );
  nuvra.toggleBlocked(bob());
  await expect.poll(() => nuvra.state.blockedUris).toEqual([BOB]);
  await nuvra.saveContactByUser({ uri: BOB, displayName: 'Robert' }, bob());
  await nuvra.saveContactByUser({ uri: 'carol@alpha.test', displayName: 'Carol' });
  expect(notice.mock.calls).toEqual([['Not enough free space', { body: 'What you change now is not kept.' }]]);
  expect(bob()).toMatchObject({ name: 'Bob', tags: ['favorite'] });
  expect(nuvra.state).toMatchObject({ blockedUris: [], favoriteUris: [BOB], allContacts: [{ uri: BOB, name: 'Bob' }] });

  await account.values('drop trigger full');
  nuvra.toggleBlocked(bob());
  await expect.poll(() => stored(account)).toEqual([['b', BOB, 'Bob', 'blocked', '', '']]);
});
