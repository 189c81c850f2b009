import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { type OfflineAccount, offlineAccount, OWN, takeOver } from '../../test/offlineAccount';
import type { Value } from '../platform/database';
import type { Contact } from './contact';

const BOB = 'bob@alpha.test';

async function accountWith(...rows: Record<string, Value>[]): Promise<OfflineAccount> {
  const account = await offlineAccount();
  for (const row of rows) await account.insert('contacts', row);
  await account.nuvra.loadNuvraContacts('test');
  return account;
}
const bobOf = ({ nuvra }: OfflineAccount): Contact => nuvra.lookupContact(BOB)!;

test('changes that meet while one is being stored are all kept', async () => {
  const account = await accountWith({ contact_id: 'b', uri: BOB, name: 'Bob', tags: 'work', unread_messages: '0' });
  const { nuvra } = account;
  const old = bobOf(account);
  const query = nuvra.ExecuteQuery;
  const others: Promise<boolean>[] = [];
  const meanwhile = vi.spyOn(nuvra, 'ExecuteQuery').mockImplementation(async (text, values) => {
    if (text.startsWith('update contacts') && others.length === 0) {
      others.push(
        nuvra.changeContact('b', ({ tags }) => ({ tags: [...tags, 'Family'] }), 'lookup'),
        nuvra.saveNuvraContact(BOB, Object.assign(old, { unread: ['0', '1'] }), 'saveIncomingMessage'),
        nuvra.changeContact('b', () => ({ organization: 'Bakery' }), 'lookup'),
      );
    }
    return query(text, values);
  });
  expect(await nuvra.changeContact('b', ({ tags }) => ({ name: 'Bobby', tags: [...tags, 'choir'] }), 'lookup')).toBe(
    true,
  );
  expect(await Promise.all(others)).toEqual([true, true, true]);
  meanwhile.mockRestore();
  const all = { name: 'Bobby', organization: 'Bakery', tags: ['work', 'choir', 'family'], unread: ['0', '1'] };
  expect(bobOf(account)).toMatchObject(all);
  await nuvra.loadNuvraContacts('test', true);
  expect(bobOf(account)).toMatchObject(all);
});

test('an old record that is saved later takes no change back', async () => {
  const account = await accountWith({ contact_id: 'b', uri: BOB, name: 'Bob' });
  const { nuvra } = account;
  await nuvra.changeContact('b', () => ({ name: 'Robert' }), 'lookup');
  const held = bobOf(account);
  await nuvra.changeContact('b', () => ({ name: 'Bobby', remote_id: '7' }), 'lookup');
  await nuvra.changeContact('b', () => ({ remote_id: '' }), 'lookup');
  await nuvra.saveNuvraContact(BOB, Object.assign(held, { lastMessage: 'hi' }), 'saveIncomingMessage');
  expect(bobOf(account)).toMatchObject({ name: 'Bobby', remote_id: '', lastMessage: 'hi' });
  expect(await account.values('select name || remote_id || last_message from contacts')).toEqual(['Bobbyhi']);
});

test('a change keeps the rules of every save', async () => {
  const account = await accountWith(
    { contact_id: 'b', uri: BOB, tags: 'favorite', public_key: 'KEY' },
    { contact_id: 'gone', uri: 'carol@alpha.test', name: 'Carol', deleted: 1 },
  );
  const { nuvra } = account;
  const told = vi.spyOn(nuvra, '_abReplicateToServer');
  await changeState(nuvra, { selectedContact: bobOf(account) });
  const change = { publicKey: '', tags: ['Favorite', 'blocked', 'history'], uri: ' Bob@Beta.test' };
  expect(await nuvra.changeContact('b', () => change, 'toggleBlocked')).toBe(true);
  const after = { uri: 'bob@beta.test', publicKey: '', tags: ['blocked', 'calls'] }; // the key was the old address's
  expect(nuvra.lookupContact('bob@beta.test')).toMatchObject(after);
  await expect.poll(() => nuvra.state).toMatchObject({ favoriteUris: [], blockedUris: ['bob@beta.test'] });
  expect(nuvra.state.selectedContact?.uri).toBe(after.uri);
  expect(told.mock.calls).toEqual([[expect.objectContaining({ uri: after.uri, publicKey: '' })]]);

  for (const id of ['gone', 'nobody'])
    expect(await nuvra.changeContact(id, () => ({ name: 'X' }), 'lookup')).toBe(false);
  expect(await nuvra.changeContact('b', () => ({ uri: '' }), 'lookup')).toBe(false);
  expect(await account.values('select name from contacts where deleted = 1')).toEqual(['Carol']);
  expect(await nuvra.changeContact('b', () => ({ publicKey: '' }), 'deletePublicKey')).toBe(true);
  expect(await account.values("select public_key from contacts where contact_id = 'b'")).toEqual(['']);
});

test('a change is stored for its own account, though another one signs in at once, and a failed one says so', async () => {
  const account = await offlineAccount();
  const { nuvra } = account;
  await account.insert('contacts', { contact_id: 'b', uri: BOB, name: 'Bob' });
  await account.insert('contacts', { account: 'carol@alpha.test', contact_id: 'b', uri: BOB, name: 'Hers' });
  await nuvra.loadNuvraContacts('test');
  const changed = nuvra.changeContact('b', () => ({ name: 'X' }), 'lookup');
  const next = await takeOver(nuvra, 'carol@alpha.test');
  await next.loadNuvraContacts('test');
  await changed;
  vi.spyOn(next, 'ExecuteQuery').mockRejectedValueOnce(new Error('disk I/O error'));
  expect(await next.changeContact('b', () => ({ name: 'X' }), 'lookup')).toBe(false);
  expect(next.lookupContact(BOB)?.name).toBe('Hers');
  expect(await account.values(`select name from contacts where account = '${OWN}'`)).toEqual(['X']);
});
