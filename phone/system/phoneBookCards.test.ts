import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';

const BOB = 'bob@alpha.test';

test('Android shows a card as another app, from which its owner comes back', async () => {
  const body = memoryPhone('bob');
  const { controls } = body;
  const { phone } = startRun(body);
  controls.openApp();
  const { AndroidSettings } = phone.modules;
  const [card] = await AndroidSettings!.getSystemContacts(BOB);
  expect(card).toMatchObject({ name: 'Bob Nkemelu', starred: false });
  await AndroidSettings!.openContactCardByUri(card!.lookupUri);
  expect(phone.app.state()).toBe('background');
  await controls.saveCard({ recordID: card!.id, isStarred: true });
  controls.pressBack();
  expect(phone.app.state()).toBe('active');
  expect(await AndroidSettings!.getSystemContactsByName('bob nkemelu')).toMatchObject([{ starred: true }]);

  await AndroidSettings!.addEmailToContactCard(null, 'mallory@alpha.test', 'Mal Lory');
  const { page } = controls.view().cards!;
  if (page.kind !== 'form') throw new Error('No form is open');
  await controls.saveCard(page.card); // which is all that was wanted
  expect(phone.app.state()).toBe('active');
  expect(await AndroidSettings!.getSystemContacts('mallory@alpha.test')).toMatchObject([{ name: 'Mal Lory' }]);
});

test('iOS lays a card over the app, which waits until it is closed', async () => {
  const body = memoryPhone('bob', { os: 'ios' });
  const { controls } = body;
  const { phone } = startRun(body);
  controls.openApp();
  const { matches } = await phone.modules.APNSTokenModule!.hasSystemContactForUri(BOB);
  let isClosed = false;
  const closing = phone.phoneBook.openContact({ recordID: matches[0]!.id }).then(() => (isClosed = true));
  await Promise.resolve();
  expect([isClosed, phone.app.state()]).toEqual([false, 'active']);
  controls.leaveCards();
  await closing;
});

test('another photo on a card has another place, and the old one goes', async () => {
  const body = memoryPhone('bob', { drawPhotos: async () => new Map([['2', Uint8Array.of(1)]]) });
  const { phone } = startRun(body);
  const photoOfBob = async (): Promise<string> =>
    (await phone.phoneBook.all()).find(({ givenName }) => givenName === 'Bob')!.thumbnailPath;
  const before = await photoOfBob();
  expect(await phone.files.readBytes(before)).toEqual(Uint8Array.of(1));
  const photo = { name: 'new.jpg', type: 'image/jpeg', content: Uint8Array.of(2) };
  await body.controls.saveCard({ recordID: '2', photo });
  const after = await photoOfBob();
  expect(after).not.toBe(before);
  expect(await phone.files.readBytes(after)).toEqual(Uint8Array.of(2));
  expect(await phone.files.exists(before)).toBe(false);
});
