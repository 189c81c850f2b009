import { expect, test } from 'vitest';
import { say } from '../../test/kit';
import { OWN, offlineAccount, takeOver } from '../../test/offlineAccount';
import { setNumberDomain } from '../foundation/phoneNumbers';
import { completedRow, movedRow, roomForm } from './addressForms';
import { misplacedFile } from './filePathRepair';
import { repeatedRows } from './repeatedContacts';

const FILE = 'application/nuvra-file-transfer';

test('a store of an older version is moved to the addresses of today, with files and their names', async () => {
  const { insert, message, nuvra, phone, values } = await offlineAccount();
  const home = `${phone.files.documents}/${OWN}`;
  const url = `https://files.test/${OWN}/Bob@Alpha.test/t/a.txt`;
  const local_url = `file://${home}/Bob@Alpha.test/t/a.txt`;
  await phone.files.makeFolder(`${home}/Bob@Alpha.test/t`);
  await phone.files.writeText(`${home}/Bob@Alpha.test/t/a.txt`, 'hello');
  await insert('contacts', {
    contact_id: 'b',
    uri: 'Bob@Alpha.test',
    uris: '0031201234567@alpha.test,bob@alpha.test',
    name: 'Bobby',
  });
  await insert('contacts', { contact_id: 'n', uri: 'nick', name: 'Nick' });
  await message('1', 'Bob@Alpha.test', { content_type: FILE, local_url, metadata: JSON.stringify({ url, local_url }) });
  await message('2', OWN, { to_uri: '..' });
  await nuvra.loadNuvraContacts('test');
  nuvra._abMarkImportFinished();

  const names = { url, local_url: `file://${home}/bob@alpha.test/t/a.txt` };
  await expect.poll(() => values("select uri from contacts where contact_id = 'n'")).toEqual(['nick@alpha.test']);
  expect(await values("select metadata from messages where from_uri = 'bob@alpha.test'")).toEqual([
    JSON.stringify(names),
  ]);
  expect(await phone.files.readText(names.local_url)).toBe('hello');
  await expect
    .poll(() => nuvra.lookupContact('+31201234567'))
    .toMatchObject({ uri: 'bob@alpha.test', uris: ['+31201234567'] });
  expect(Number(await phone.keyValue.get(`ab_store_canon_v1.${OWN}`))).toBeGreaterThan(0);
});

test('rooms move to their new domain before the contacts are read, and join the files that are there', async () => {
  const { insert, message, nuvra, phone, values } = await offlineAccount();
  const [old, now] = ['Team@videoconference.a.test', 'team@conference.a.test'];
  const home = `${phone.files.documents}/${OWN}`;
  for (const path of [`${old}/both/old`, `${old}/both/new`, `${old}/alone/old`, `${now}/both/new`]) {
    await phone.files.makeFolder(`${home}/${path.slice(0, -4)}`);
    await phone.files.writeText(`${home}/${path}`, path);
  }
  await insert('contacts', { contact_id: 'r', uri: old });
  await message('1', old, { local_url: `${home}/${old}/both/old` });
  await nuvra.loadNuvraContacts('test');
  expect(nuvra.state.allContacts).toMatchObject([{ id: 'r', uri: now }]);
  expect(await values('select local_url from messages')).toEqual([`${home}/${now}/both/old`]);
  const files = ['alone/old', 'both/old', 'both/new'].map((file) => phone.files.readText(`${home}/${now}/${file}`));
  expect(await Promise.all(files)).toEqual([`${old}/alone/old`, `${old}/both/old`, `${now}/both/new`]);
});

test('each address moves one step, also onto one that moves on itself', async () => {
  const { insert, message, nuvra, values } = await offlineAccount();
  const next = (address: string): string => ({ a: 'b', b: 'c', x: 'y' })[address] ?? address;
  await message('1', 'a', { to_uri: 'x' });
  await message('2', 'b', { to_uri: 'a' });
  await message('3', 'a', { to_uri: 'x', account: 'carol@alpha.test' });
  for (const uri of ['a', 'b', 'x', 'Y']) await insert('contacts', { contact_id: `id of ${uri}`, uri });
  await insert('contacts', { contact_id: 'hers', uri: 'a', account: 'carol@alpha.test' });
  expect(await nuvra._moveAddresses(OWN, next)).toBe(2);
  expect(await values('select from_uri || to_uri from messages order by msg_id')).toEqual(['by', 'cb', 'ax']);
  // Somebody else is at "Y" for good.
  const contacts = ['hers: a', 'id of Y: Y', 'id of a: b', 'id of b: c', 'id of x: x'];
  expect(await values(`select contact_id || ': ' || uri from contacts order by contact_id`)).toEqual(contacts);
});

test('a number keeps its conversation when the phone learns which country it belongs to', async () => {
  const { insert, message, nuvra, values } = await offlineAccount();
  await insert('contacts', { contact_id: 'dentist', uri: '0201234567', name: 'Dentist' });
  await insert('contacts', {
    contact_id: 'baker',
    uri: 'baker@a.test',
    uris: 'baker@a.test,0207654321',
    name: 'Baker',
  });
  const pest = { contact_id: 'pest', uri: '0612345678', name: 'Pest', email: 'pest@a.test', tags: 'blocked' };
  await insert('contacts', pest);
  const caller = { uri: '+31612345678', name: '+31612345678', photo: 'content://from-the-phone-book' };
  await insert('contacts', { contact_id: 'who has called', ...caller });
  await insert('contacts', { contact_id: 'office', uri: '0201111111', name: 'Office' });
  await insert('contacts', { contact_id: 'reception', uri: '+31201111111', name: 'Reception' });
  await insert('contacts', { contact_id: 'removed', uri: '+31201234567', deleted: 1 });
  await insert('contacts', { contact_id: 'baker has called', uri: '+31207654321', name: '+31207654321' });
  await message('1', '0201234567');
  await message('2', '0207654321');
  await message('3', '0612345678');
  await message('4', '0201111111');
  for (const id of ['5', '6']) await message(id, '+31612345678');
  await nuvra.loadNuvraContacts('test');
  await nuvra.healContactStore();
  // As other devices tell it, and as an older version has left it behind.
  await message('7', '0612345678@alpha.test');
  await message('8', '0201111111@alpha.test');
  await message('9', '0209999999');
  await nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  nuvra._abHealedAccounts.clear(); // as at the next start
  await nuvra.healContactStore();
  expect(nuvra.lookupContact('+31201234567')).toMatchObject({ id: 'dentist' });
  expect(nuvra.lookupContact('baker@a.test')).toMatchObject({ uris: ['+31207654321'] });
  expect(nuvra.lookupContact('+31612345678')).toMatchObject({ name: 'Pest', email: pest.email });
  expect(nuvra.isBlockedUri('+31612345678')).toBe(true);
  expect(nuvra.state.blockedUris).toEqual(['+31612345678']); // else the list would show them again
  expect(['0201111111', '+31201111111'].map((address) => nuvra.lookupContact(address)?.name)).toEqual([
    'Office', // two people for the user, who alone can make them one
    'Reception',
  ]);
  expect(await values('select from_uri from messages order by msg_id')).toEqual([
    '+31201234567',
    '+31207654321',
    '+31612345678',
    '0201111111',
    '+31612345678',
    '+31612345678',
    '+31612345678',
    '0201111111@alpha.test',
    '+31209999999',
  ]);
});

test('whoever signs in with a number finds what they have written in its chat', async () => {
  const { nuvra: former, values } = await offlineAccount();
  const nuvra = await takeOver(former, '0201234567@alpha.test');
  await nuvra.loadNuvraContacts('test');
  await nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  for (const address of ['+31201234567', 'bob@alpha.test']) await nuvra.saveContactByUser({ uri: address });
  await say({ nuvra }, 'bob@alpha.test', 'Hello');
  await nuvra.healContactStore();
  expect(await values('select from_uri from messages')).toEqual(['0201234567@alpha.test']);
});

test('what the database refuses to move is moved at the next start', async () => {
  const { insert, message, nuvra, values } = await offlineAccount();
  await insert('contacts', { contact_id: 'b', uri: 'Bob@a.test' });
  await message('1', 'Bob@a.test');
  await nuvra.ExecuteQuery(
    `create trigger refusal before update of from_uri on messages begin select raise(abort, 'disk full'); end`,
  );
  await nuvra._abMigrateStoreToCanonical();
  const addresses = 'select uri from contacts union all select from_uri from messages';
  expect(await values(addresses)).toEqual(['Bob@a.test', 'Bob@a.test']);
  await nuvra.ExecuteQuery('drop trigger refusal');
  await nuvra._abMigrateStoreToCanonical();
  expect(await values(addresses)).toEqual(['bob@a.test', 'bob@a.test']);
});

test.each(['', '{"filename":"a.txt"}'])(
  'a file that lies with its own peer is found there again: %s',
  async (metadata) => {
    const { message, nuvra, phone, values } = await offlineAccount();
    const home = `${phone.files.documents}/${OWN}`;
    await phone.files.makeFolder(`${home}/bob@a.test/t`);
    await phone.files.writeText(`${home}/bob@a.test/t/a.txt`, '');
    await message('1', 'bob@a.test', {
      content_type: FILE,
      local_url: `${home}/eve@a.test/t/a.txt`,
      metadata,
    });
    await nuvra._repairMovedFilePaths();
    expect(await values('select local_url from messages')).toEqual([`${home}/bob@a.test/t/a.txt`]);
  },
);

test.each([
  ['bob@a.test', 't/a.txt', false],
  ['eve@a.test', 't/a.txt', true],
  ['eve@a.test', '../../other/secret', false],
])('a message from bob whose file is in the folder of %s, as %s, is looked into: %s', (folder, rest, looked) => {
  const row = {
    msg_id: '1',
    from_uri: 'bob@a.test',
    to_uri: OWN,
    metadata: null,
    local_url: `/d/${OWN}/${folder}/${rest}`,
  };
  expect(misplacedFile(row, OWN) !== null).toBe(looked);
});

test.each([
  [
    'who is in the list, not whom the server knew',
    { contact_id: 'live' },
    { contact_id: 'dead', deleted: 1, remote_id: 's', timestamp: 9 },
  ],
  [
    'who is in the list, not in the Deleted folder',
    { contact_id: 'live' },
    { contact_id: 'dead', deleted_timestamp: '2026', remote_id: 's' },
  ],
  ['whom the server knows', { contact_id: 'live', remote_id: 's' }, { contact_id: 'newer', timestamp: 9 }],
  ['the later one', { contact_id: 'live', timestamp: 9 }, { contact_id: 'older', timestamp: 8 }],
])('of two contacts at one address, this one stays: %s', (_, kept, other) => {
  const rows = [
    { uri: 'BOB@a.test', ...other },
    { uri: 'bob@a.test', ...kept },
    { uri: 'eve@a.test', contact_id: 'e' },
  ];
  expect(repeatedRows(rows as never)).toEqual([other.contact_id]);
});

const lower = (address: string): string => address.toLowerCase();
test.each([
  ['nick', 'Nick', { uri: 'nick@a.test', uris: '', name: 'nick' }],
  ['nick', 'Nicholas', { uri: 'nick@a.test', uris: '', name: 'Nicholas' }],
  ['+3120', '+3120', null],
  ['0x@a.test', 'X', null],
  ['0031201234567@b.test', '0031201234567', { uri: '0031201234567@b.test', uris: '', name: '0031201234567@b.test' }],
])('the contact "%s", called "%s", is completed to %j', (uri, name, completed) => {
  setNumberDomain('alice@a.test');
  expect(completedRow({ uri, name }, lower, 'a.test')).toEqual(completed);
});

test.each([
  ['Team@VideoConference.a.test', 'team@conference.a.test'],
  [' Bob@a.test', 'Bob@a.test'],
])('the room "%s" is now "%s"', (old, now) => expect(roomForm(old)).toBe(now));

test('a moved contact lists each further address once, and never its own', () => {
  expect(movedRow({ uri: 'A@a.test', uris: 'a@a.test, B@a.test,b@a.test,' }, (one) => lower(one).trim())).toEqual({
    uri: 'a@a.test',
    uris: 'b@a.test',
  });
});
