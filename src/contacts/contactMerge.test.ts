import { expect, test } from 'vitest';
import { changeState } from '../../test/changeState';
import { idleConnection } from '../../test/idleConnection';
import { OWN, offlineAccount } from '../../test/offlineAccount';
import type { Contact } from './contact';
import { keeperFirst } from './mergeRules';

test.each([
  ['who has more messages', { id: 'b', messages: 2 }, { id: 'a', remote_id: '1', messages: 1 }],
  ['whom the server knows', { id: 'b', remote_id: '2' }, { id: 'a' }],
  ['the smaller server id', { id: 'b', remote_id: '1' }, { id: 'a', remote_id: '2' }],
  ['the smaller id', { id: 'a' }, { id: 'b' }],
])('a merge keeps %s', (_, kept, other) => {
  const counted = [other, kept].map(({ messages = 0, ...contact }: { messages?: number; id: string }) => ({
    contact: contact as Contact,
    messages,
  }));
  expect(counted.sort(keeperFirst)[0]?.contact.id).toBe(kept.id);
});

test('merged contacts become one with all addresses, tags and messages, and the first real name', async () => {
  const { insert, message, nuvra, values } = await offlineAccount();
  await insert('contacts', { contact_id: 'a', uri: '+31201234567', name: '+31201234567', tags: 'tel' });
  await insert('contacts', {
    contact_id: 'b',
    uri: 'bob@alpha.test',
    name: 'Bobby',
    uris: 'bob@home.test',
    tags: 'phone,friends',
  });
  await insert('contacts', { contact_id: 'c', uri: 'carol@alpha.test', name: 'Carol' });
  await insert('contacts', { contact_id: 'own', uri: OWN, name: 'Alice' });
  await message('1', '+31201234567');
  await message('2', '+31201234567');
  await message('3', 'bob@alpha.test');
  for (const id of ['4', '5', '6']) await message(id, 'bob@home.test', { system: 1 });
  await nuvra.loadNuvraContacts('test');

  for (const address of ['+31201234567', 'bob@alpha.test', OWN]) nuvra.updateSelection(address);
  await expect.poll(() => nuvra.state.mergeKeeperId).toBe('a');
  await nuvra.mergeContacts(nuvra.state.selectedContacts);

  const kept = nuvra.lookupContact('bob@home.test');
  expect(kept).toMatchObject({
    id: 'a',
    name: 'Bobby',
    uris: ['bob@alpha.test', 'bob@home.test'],
    tags: ['tel', 'friends'],
  });
  expect(nuvra.state.allContacts.map(({ id }) => id).sort()).toEqual(['a', 'c', 'own']);
  expect(nuvra.state).toMatchObject({ selectedContacts: [], mergeKeeperId: null });
  expect(await values('select contact_id from contacts where deleted = 1')).toEqual(['b']);
  expect(await values("select count(*) from messages where from_uri like 'bob@%'")).toEqual([4]);
});

test.each([
  ['leaves its server copy to a contact that has none', '', []],
  ['takes its server copy along, with the group that held nobody else', 's1', ['deleteContact s2', 'deleteGroup g1']],
])('a contact that was merged away %s', async (_, keptServerId, written) => {
  const { insert, message, nuvra } = await offlineAccount();
  await insert('contacts', { contact_id: 'a', uri: 'ann@alpha.test', remote_id: keptServerId });
  await insert('contacts', { contact_id: 'b', uri: 'ann@home.test', remote_id: 's2' });
  await message('1', 'ann@alpha.test');
  await nuvra.loadNuvraContacts('test');
  const writes: string[] = [];
  const addressbook = {
    contacts: [{ id: 's1' }, { id: 's2' }],
    groups: [
      { id: 'g1', name: 'Club', contacts: [{ id: 's2' }] },
      { id: 'g2', name: 'Family', contacts: [{ id: 's1' }, { id: 's2' }] },
      { id: 'g3', name: 'Favorites', contacts: [{ id: 's2' }], attributes: { kind: 'favorites' } },
      { id: 'g4', name: '[old]', contacts: [{ id: 's2' }] },
    ],
  };
  nuvra._abExec = async (label) => writes.push(label) > 0;
  await changeState(nuvra, { connection: idleConnection({ addressbook: addressbook as never }) });
  await nuvra.mergeContacts(['ann@alpha.test', 'ann@home.test']);
  expect(writes).toEqual(written);
});

test('nobody is merged away before the one who stays has the addresses on disk', async () => {
  const { insert, nuvra, values } = await offlineAccount();
  for (const uri of ['ann@a.test', 'bob@a.test']) await insert('contacts', { contact_id: uri, uri });
  await nuvra.loadNuvraContacts('test');
  await nuvra.ExecuteQuery(
    `create trigger refusal before update of uris on contacts begin select raise(abort, 'disk full'); end`,
  );
  await nuvra.mergeContacts(['ann@a.test', 'bob@a.test']);
  expect(await values('select contact_id from contacts where deleted = 0')).toEqual(['ann@a.test', 'bob@a.test']);
});
