import { encode } from 'jpeg-js';
import { expect, test } from 'vitest';
import { type Handset, openTown } from './kit';
import { edit, follow, people, returns, settled, tagsOf, twoDevices } from './kit/addressBook';
import { person, seedBook } from './kit/seededBook';

const [TYPED, NUMBER] = ['0201234567', '+31201234567'];
const DAD = 'dad@alpha.test';

const allowed = { bypassdnd: true, muted: false, read_receipts: false, caregiver: true, named: true };
/** Known by a call alone. */
const unknown = { bypassdnd: false, muted: true, read_receipts: true, caregiver: false, stranger: true };

/** Every device has a setting of its own. */
async function dialsFromHome(device: Handset): Promise<void> {
  await device.nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  await device.reopen();
  await device.registered();
  await returns(device);
}

test('two whom the user has described stay two when a number gets its country, until one of them is alone', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, TYPED, { displayName: 'Office', email: 'office@work.test' });
  await edit(phone, NUMBER, { displayName: 'Reception', email: 'reception@work.test' });
  await settled(phone);
  await follow(tablet);
  await phone.nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  await edit(phone, TYPED, { organization: 'Work' });
  await dialsFromHome(phone);
  const newPhone = await town.signIn('alice', { phone: 'new phone' });
  await settled(newPhone);
  for (const device of [tablet, newPhone]) await dialsFromHome(device);
  await edit(newPhone, NUMBER, { organization: 'Work' });
  for (const device of [newPhone, phone, tablet]) {
    await follow(device);
    expect(people(device)).toEqual([`Office: ${TYPED}`, `Reception: ${NUMBER}`]);
    const emails = [TYPED, NUMBER].map((address) => device.nuvra.lookupContact(address)?.email);
    expect(emails).toEqual(['office@work.test', 'reception@work.test']);
  }

  // Of two cards that become one, the tablet keeps the one with the smaller id, but not if that was deleted.
  const idOf = (address: string): string => tablet.nuvra.lookupContact(address)!.id;
  const [gone, left] = idOf(TYPED) < idOf(NUMBER) ? [TYPED, 'Reception'] : [NUMBER, 'Office'];
  await phone.nuvra.softDeleteContacts([gone]);
  await phone.nuvra.hardDeleteContacts([gone]);
  await settled(phone);
  for (const device of [tablet, phone, tablet]) await follow(device);
  for (const device of [phone, tablet]) expect(people(device)).toEqual([expect.stringContaining(left)]);
});

test('whoever had called before they were saved is still who they are when the number gets its country', async () => {
  const town = await openTown({ addressBook: true });
  await seedBook(town, 'alice', [
    { ...person('1', NUMBER, NUMBER), attributes: unknown },
    { ...person('2', 'Dad', DAD, TYPED), attributes: allowed },
    { ...person('3', 'J SMITH', '+31201234568'), attributes: { muted: false } }, // as the telephone network calls her
    { ...person('4', 'Mum', '0201234568'), attributes: allowed },
  ]);
  const phone = await town.signIn('alice');
  await settled(phone);
  const jpegBase64 = encode({ width: 32, height: 32, data: new Uint8Array(32 * 32 * 4) }, 90).data.toString('base64');
  const localProperties = { autoanswer: true, caregiver: true, named: true };
  const tags = ['favorite', 'bypassdnd', 'noread', 'caregiver', 'autoanswer'];
  await edit(phone, DAD, { tags, localProperties, avatarChange: { action: 'set', jpegBase64 } });
  const picture = async (): Promise<unknown> =>
    (await town.server.controls.bookOf(phone.address)).contacts.find(({ name }) => name === 'Dad')?.avatar?.etag;
  await expect.poll(picture).toBeTruthy();
  await settled(phone);
  await dialsFromHome(phone);
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  await settled(tablet);
  for (const device of [phone, tablet]) {
    expect(people(device)).toEqual([`Dad: ${DAD} ${NUMBER}`, 'Mum: +31201234568']);
    expect(tagsOf(device, DAD)).toEqual(expect.arrayContaining(['bypassdnd', 'caregiver', 'favorite', 'noread']));
    expect(tagsOf(device, DAD)).not.toContain('muted');
    await expect.poll(() => device.pictureOf(DAD)).toBe(jpegBase64);
  }
  expect(phone.nuvra.lookupContact(DAD)?.localProperties?.autoanswer).toBe(true);
});

test.each([
  ['after', '1', '2'],
  ['before', '2', '1'],
])('a former nurse who was saved %s she called is a stranger when she calls again', async (_, called, saved) => {
  const town = await openTown({ addressBook: true });
  const caller = { ...person(called, NUMBER, NUMBER), attributes: unknown };
  const nurse = { ...person(saved, 'Former nurse', TYPED), attributes: allowed };
  await seedBook(town, 'alice', [caller, nurse], { _deleted: [saved] });
  const phone = await town.signIn('alice');
  await settled(phone);
  await dialsFromHome(phone);
  expect(tagsOf(phone, NUMBER)).toEqual(['muted']);
  expect(phone.nuvra.lookupContact(NUMBER)?.localProperties?.isStranger).toBe(true);
});

test('a right that was taken away stays away, also when the server was busy while it made one of two', async () => {
  const town = await openTown({ addressBook: true });
  const nurses = [person('1', 'Nurse', NUMBER), person('2', 'Nurse', TYPED)];
  await seedBook(
    town,
    'alice',
    nurses.map((nurse) => ({ ...nurse, attributes: allowed })),
  );
  const phone = await town.signIn('alice');
  await settled(phone);
  await town.server.controls.disturbBook({ request: 'addressbook-delete-contact', what: '503 Busy', times: 1 });
  await dialsFromHome(phone);
  await edit(phone, NUMBER, { tags: [], localProperties: { named: true, caregiver: false } });
  await settled(phone);
  await dialsFromHome(phone);
  expect(tagsOf(phone, NUMBER)).toEqual([]);
});

test('what the user had chosen for a number still holds when it gets its country, and with it a name', async () => {
  const town = await openTown({ addressBook: true });
  const phone = await town.signIn('alice');
  await settled(phone);
  await edit(phone, NUMBER, { displayName: '', tags: ['bypassdnd', 'noread'] }); // from the list of calls, without a name
  await settled(phone);
  await edit(phone, TYPED, { displayName: 'Mum' });
  await settled(phone);
  await dialsFromHome(phone);
  expect([people(phone), tagsOf(phone, NUMBER)]).toEqual([[`Mum: ${NUMBER}`], ['bypassdnd', 'noread']]);
});
