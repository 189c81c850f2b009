import { encode } from 'jpeg-js';
import { expect, test } from 'vitest';
import { addressOf, type Handset, openTown, PASSWORD, type Town } from './kit';
import { edit, follow, settled, twoDevices } from './kit/addressBook';

const ALICE = addressOf('alice');
const BOB = addressOf('bob');
const CAROL = addressOf('carol');
const WAIT = { interval: 10, timeout: 45_000 };
/** Bob's card in the phone book of a new phone. */
const BOBS_CARD = '2';

type Color = [red: number, green: number, blue: number];
const RED: Color = [200, 0, 0];
const BLUE: Color = [0, 0, 200];
const GREEN: Color = [0, 200, 0];

function jpeg(color: Color): Buffer {
  const data = Uint8Array.from({ length: 32 * 32 * 4 }, (_, at) => [...color, 255][at % 4]!);
  return encode({ width: 32, height: 32, data }, 90).data;
}
const photo = (color: Color): string => jpeg(color).toString('base64');

const choose = (handset: Handset, address: string, color: Color): Promise<unknown> =>
  edit(handset, address, { avatarChange: { action: 'set', jpegBase64: photo(color) } });
const takeAway = (handset: Handset, address: string): Promise<unknown> =>
  edit(handset, address, { avatarChange: { action: 'clear' } });

const shows = (handset: Handset, address: string, color: Color | null): Promise<void> =>
  expect.poll(() => handset.pictureOf(address), WAIT).toBe(color && photo(color));

/** What the server has of somebody, in the book that it sends. */
async function onServer({ server }: Town, address: string): Promise<string | undefined> {
  const { contacts } = await server.controls.bookOf(ALICE);
  return contacts.find(({ uris }) => JSON.stringify(uris).includes(address))?.avatar?.etag;
}

/** How many pictures phones have asked for. */
async function travelled({ server }: Town): Promise<number> {
  const asked = (await server.controls.relayLog()).map(({ frame }) => JSON.stringify(frame));
  return asked.filter((frame) => frame.includes('addressbook-fetch-pictures')).length;
}

test('a picture that is chosen on one device shows on the other, and goes on both when it is taken away', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, CAROL, { displayName: 'Carol King' });
  await settled(phone);
  await choose(phone, CAROL, RED);
  await shows(phone, CAROL, RED);
  await shows(tablet, CAROL, RED);

  await town.server.controls.injectMessage({
    sender: addressOf('mallory'),
    receiver: ALICE,
    contentType: 'application/nuvra-storage-changed',
    content: JSON.stringify({ namespace: 'avatars', id: phone.nuvra.lookupContact(CAROL)!.remote_id, op: 'delete' }),
  });
  await town.server.controls.disturbBook({ pictureCode: 413, times: 1 });
  await choose(phone, CAROL, BLUE);
  await phone.shows('Contact picture not saved');
  await shows(phone, CAROL, RED);

  await takeAway(tablet, CAROL);
  await shows(tablet, CAROL, null);
  await shows(phone, CAROL, null);
  expect(await onServer(town, CAROL)).toBeUndefined();
});

test('a picture that was chosen without a network brings back nothing else of its contact', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(tablet, CAROL, { displayName: 'Carol King' });
  await settled(tablet);
  await follow(phone);
  phone.loseNetwork();
  await choose(phone, CAROL, RED);
  await shows(phone, CAROL, RED);
  await edit(tablet, CAROL, { displayName: 'Caroline' });
  await settled(tablet);
  phone.regainNetwork();
  await shows(tablet, CAROL, RED);
  await expect.poll(() => phone.nuvra.lookupContact(CAROL)?.name, WAIT).toBe('Caroline');
  await follow(tablet);
  expect(tablet.nuvra.lookupContact(CAROL)?.name).toBe('Caroline');
});

test('of two pictures right after each other the second one stays, also when the app is killed', async () => {
  const town = await openTown({ addressBook: true });
  const [phone, tablet] = await twoDevices(town);
  await edit(phone, CAROL, { displayName: 'Carol King' });
  await settled(phone);
  await Promise.all([choose(phone, CAROL, RED), choose(phone, CAROL, GREEN)]);
  phone.kill();
  await phone.open();
  await phone.registered();
  await shows(phone, CAROL, GREEN);
  await shows(tablet, CAROL, GREEN);
});

test.each([
  ['from the start', 'granted'],
  ['at the first search', 'denied'],
] as const)(
  'a new phone that may read its own photos %s replaces none before its owner has decided',
  async (_, permissions) => {
    const town = await openTown({ addressBook: true });
    const tablet = await town.signIn('alice', { phone: 'tablet' });
    await settled(tablet);
    await edit(tablet, BOB, { displayName: 'Bob Hope' });
    await settled(tablet);
    await choose(tablet, BOB, RED);
    await expect.poll(() => onServer(town, BOB), WAIT).toBeTruthy();
    const etag = await onServer(town, BOB);

    const drawPhotos = async (): Promise<Map<string, Uint8Array>> => new Map([[BOBS_CARD, jpeg(BLUE)]]);
    const phone = await town.signIn('alice', { phone: 'new phone', permissions, drawPhotos });
    await shows(phone, BOB, RED);
    await settled(phone);
    phone.phone.setPermission('contacts', 'granted');
    phone.nuvra.toggleSearchContacts();
    const asked = (): unknown =>
      phone.nuvra.state.avatarConflict?.items.map(({ localSource, name }) => [name, localSource]);
    await expect.poll(asked, WAIT).toEqual([['Bob Hope', 'phonebook']]);
    expect(await onServer(town, BOB)).toBe(etag);

    await phone.reopen();
    await phone.registered();
    await expect.poll(asked, WAIT).toEqual([['Bob Hope', 'phonebook']]);
    await shows(tablet, BOB, RED);
    const { contactId } = phone.nuvra.state.avatarConflict!.items[0]!;
    phone.nuvra._avatarConflictConfirmed({ [contactId]: 'local' });
    await expect.poll(() => onServer(town, BOB), WAIT).not.toBe(etag);
    await expect.poll(() => tablet.pictureOf(BOB), WAIT).not.toBe(photo(RED));
    expect(await tablet.pictureOf(BOB)).toBe(await phone.pictureOf(BOB));
  },
);

test('pictures belong to their account: they wait for its return, and leave with it', async () => {
  const town = await openTown({ addressBook: true });
  const phone = await town.signIn('alice');
  await settled(phone);
  await edit(phone, CAROL, { displayName: 'Carol King' });
  await settled(phone);
  await choose(phone, CAROL, RED);
  await expect.poll(() => onServer(town, CAROL), WAIT).toBeTruthy();
  const { documents, list } = phone.platform.files;
  const own = async (): Promise<string[]> =>
    (await list(`${documents}/account_storage/alice_at_alpha_test/avatars`)).map(({ name }) => name.slice(0, 6));
  await expect.poll(own, WAIT).not.toContain('local-'); // the server's copy has taken its place

  phone.nuvra.logout();
  expect(await phone.pictureOf(CAROL)).toBeNull();
  await phone.nuvra.handleSignIn(BOB, PASSWORD);
  await phone.registered();
  await edit(phone, CAROL, { displayName: 'Carol King' });
  await settled(phone);
  expect(await phone.pictureOf(CAROL)).toBeNull();

  phone.nuvra.logout();
  await phone.nuvra.handleSignIn(ALICE, PASSWORD);
  await phone.registered();
  await shows(phone, CAROL, RED);
  await follow(phone);
  expect(await travelled(town)).toBe(0);

  await phone.nuvra.deleteAccount();
  expect((await list(`${documents}/account_storage`)).map(({ name }) => name)).toEqual(['bob_at_alpha_test']);
});
