import { expect, test } from 'vitest';
import { changeState } from '../../test/changeState';
import { offlineAccount, OWN } from '../../test/offlineAccount';

test('whoever has written is listed, except those that the user removed, and a stranger until they have an answer', async () => {
  const { insert, message, nuvra, values } = await offlineAccount();
  await insert('contacts', { contact_id: 'gone', uri: 'Gone@alpha.test', deleted: 1 });
  await insert('contacts', { contact_id: 'known', uri: '+31201234567' });
  await message('1', 'new@alpha.test', { unix_timestamp: 5 });
  await message('2', 'new@alpha.test', { unix_timestamp: 7 });
  await message('3', 'new@alpha.test', { unix_timestamp: 9, deleted: 1 });
  await message('4', 'gone@alpha.test');
  await message('5', '0031201234567@alpha.test');
  await message('6', 'removed@alpha.test', { deleted: 2 });
  await message('7', OWN, { to_uri: 'silent@alpha.test' });
  await message('8', 'others@alpha.test', { account: 'carol@alpha.test' });
  await message('9', 'friend@alpha.test', { unix_timestamp: 8 });
  await message('10', OWN, { to_uri: 'friend@alpha.test' });
  await nuvra.loadNuvraContacts('test');
  const listed = `select uri || ' ' || name || ' ' || timestamp from contacts where contact_id not in ('gone', 'known')`;
  const [friend, stranger] = ['friend@alpha.test', 'new@alpha.test'];
  await expect.poll(() => values(listed)).toEqual([`${friend} ${friend} 8`, `${stranger} ${stranger} 7`]);
  await expect.poll(() => nuvra.state.allContacts.map(({ uri }) => uri)).toEqual(['+31201234567', friend, stranger]);
  const isStranger = (address: string): unknown => nuvra.lookupContact(address)?.localProperties?.isStranger;
  expect([isStranger(friend), isStranger(stranger)]).toEqual([undefined, true]);
});

test("the server's test numbers are added below everybody, and known ones only marked", async () => {
  const { insert, nuvra, values } = await offlineAccount();
  await insert('contacts', { contact_id: 'a', uri: '3333@alpha.test', name: 'Mine', tags: 'favorite', timestamp: 5 });
  const testNumbers = [
    { uri: '3333', name: 'Echo' },
    { uri: '4444', name: 'Music' },
    { uri: '', name: 'Nothing' },
  ];
  await changeState(nuvra, { testNumbers });
  nuvra.createTestNumbers(); // the contacts are not here yet
  await nuvra.loadNuvraContacts('test');
  const listed = `select name || ' ' || tags || ' ' || (timestamp > unixepoch() - 89 * 86400) from contacts order by uri`;
  await expect.poll(() => values(listed)).toEqual(['Mine favorite,test 0', 'Music test 0']);
});
