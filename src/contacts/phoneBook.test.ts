import { expect, test, vi } from 'vitest';
import { say } from '../../test/kit';
import { OWN, offlineAccount } from '../../test/offlineAccount';
import type { PhoneBookCard } from '../platform/phoneBook';
import { isPictureUsable, storablePicture } from './pictureLocations';

const card = (fields: Partial<PhoneBookCard>): PhoneBookCard => ({
  recordID: '1',
  givenName: '',
  familyName: '',
  company: '',
  hasThumbnail: false,
  thumbnailPath: '',
  phoneNumbers: [],
  emailAddresses: [],
  ...fields,
});
const numbers = (...all: string[]): PhoneBookCard['phoneNumbers'] => all.map((number) => ({ label: 'mobile', number }));
const emails = (...all: string[]): PhoneBookCard['emailAddresses'] => all.map((email) => ({ label: 'home', email }));

const phoneBook = [
  card({ givenName: 'constructor', emailAddresses: emails('only (mail)@home.test') }),
  card({
    givenName: 'Ann',
    familyName: 'Lee',
    company: 'Acme',
    hasThumbnail: true,
    thumbnailPath: '/pictures/ann.jpg',
    phoneNumbers: numbers('+31 (20) 123-45-67', ' - '),
    emailAddresses: emails('ann@home.test'),
  }),
  card({ company: 'Acme', phoneNumbers: numbers('0031201234567', '+31201234567') }),
  card({ phoneNumbers: numbers('+31209999999') }),
];

test('whoever is found in the phone book keeps that name once they are written to', async () => {
  const { nuvra } = await offlineAccount({ phoneBook });
  await nuvra.loadNuvraContacts('test');
  nuvra.toggleSearchContacts();
  await expect.poll(() => nuvra.state.contacts).toHaveLength(4);
  await say({ nuvra }, 'ann@home.test', 'Hello');
  await expect
    .poll(() => nuvra.lookupContact('ann@home.test'))
    .toMatchObject({ name: 'Ann Lee', lastMessage: 'Hello' });
});

test('whoever writes first has their face from the phone book at once', async () => {
  const { nuvra } = await offlineAccount({ phoneBook });
  await nuvra.loadNuvraContacts('test');
  void nuvra.loadPhoneAddressBook();
  await expect.poll(() => nuvra.state.addresBookLoaded).toBe(true);
  await nuvra.saveNuvraContact('ann@home.test', null, 'saveIncomingMessage');
  expect(nuvra.lookupContact('ann@home.test')?.photo).toBe('file:///pictures/ann.jpg');
});

test('the phone book is read at the first search, and lends what contacts lack', async () => {
  const { insert, nuvra, values } = await offlineAccount({ phoneBook });
  await insert('contacts', { contact_id: 'a', uri: '+31201234567', name: '+31201234567' });
  await insert('contacts', { contact_id: 'b', uri: 'ann@home.test', name: 'My Ann', email: 'kept@home.test' });
  await nuvra.loadNuvraContacts('test');
  nuvra.toggleSearchContacts();
  await expect
    .poll(() => nuvra.state.contacts.map(({ name, uri }) => `${name}: ${uri}`))
    .toEqual([
      'constructor: onlymail@home.test',
      'Ann Lee: +31201234567',
      'Ann Lee: ann@home.test',
      'Acme: 0031201234567',
    ]);
  const photo = 'file:///pictures/ann.jpg';
  await expect.poll(() => values("select name from contacts where contact_id = 'a'")).toEqual(['Ann Lee']);
  expect(nuvra.lookupContact('+31201234567')).toMatchObject({ name: 'Ann Lee', email: 'ann@home.test', photo });
  expect(nuvra.lookupContact('ann@home.test')).toMatchObject({ name: 'My Ann', email: 'kept@home.test', photo });
  expect(nuvra.lookupABContacts('ann').map(({ uri }) => uri)).toEqual(['+31201234567', 'ann@home.test']);
  expect(nuvra.lookupABContacts('+3120').map(({ uri }) => uri)).toEqual(['+31201234567']);

  nuvra.setState({ showQRCodeScanner: true, selectedContacts: ['ann@home.test'], contactSelectMode: true });
  nuvra.toggleSearchContacts();
  await expect
    .poll(() => nuvra.state)
    .toMatchObject({ searchContacts: false, showQRCodeScanner: false, selectedContacts: [], contactSelectMode: false });
});

test('the phone book renames neither the user nor anybody whom they have named', async () => {
  const { insert, nuvra } = await offlineAccount({
    phoneBook: [OWN, 'bob@alpha.test'].map((address) => card({ givenName: 'Teddy', emailAddresses: emails(address) })),
  });
  await insert('contacts', { contact_id: 'a', uri: OWN, name: 'Alice' });
  await insert('contacts', { contact_id: 'b', uri: 'bob@alpha.test', name: 'Bob', local_properties: '{"named":true}' });
  await nuvra.loadNuvraContacts('test');
  nuvra.toggleSearchContacts();
  await expect.poll(() => nuvra.state.addresBookLoaded).toBe(true);
  await nuvra.loadNuvraContacts('test again', true);
  expect(nuvra.state.allContacts.map(({ name }) => name).sort()).toEqual(['Alice', 'Bob']);
  expect(nuvra.state.displayName).toBe('Alice');
});

test('who refuses the phone book is asked for it once, and has it as soon as they allow it', async () => {
  const { nuvra, phone } = await offlineAccount({ phoneBook, permissions: 'blocked' });
  const ask = vi.spyOn(phone.permissions, 'request');
  for (let times = 0; times < 2; times += 1) await nuvra.loadPhoneAddressBook();
  expect(ask).toHaveBeenCalledOnce();
  expect(nuvra.state).toMatchObject({ abPermissionDenied: true, contacts: [] });
  vi.spyOn(phone.phoneBook, 'permission').mockResolvedValue('authorized');
  vi.spyOn(phone.phoneBook, 'all').mockResolvedValue([]);
  await nuvra.loadPhoneAddressBook();
  expect(nuvra.state).toMatchObject({ abPermissionDenied: false, addresBookLoaded: true });
});

const container = (id: string): string => `/var/mobile/Containers/Data/Application/${id}/Library/Caches`;
test.each([
  ['', false, ''],
  [' content://contacts/1 ', true, 'content://contacts/1'],
  ['data:image/png;base64,AA', true, 'data:image/png;base64,AA'],
  [`https://a.test${container('old')}`, true, `https://a.test${container('old')}`],
  ['/usr/share/a.jpg', true, '/usr/share/a.jpg'],
  [`file://${container('old')}/a.jpg`, false, ''],
  [`${container('new')}/a.jpg`, true, ''],
])('on iOS, the picture "%s" can be shown: %s, and is stored as "%s"', (location, usable, stored) => {
  expect(isPictureUsable(location, container('new'))).toBe(usable);
  expect(storablePicture(location, container('new'))).toBe(stored);
});
