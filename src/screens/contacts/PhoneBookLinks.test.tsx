import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { memoryPhone } from '../../../test/memoryPhone';
import { PhoneBookLinks } from './PhoneBookLinks';

let screen: Drawn;
afterEach(() => screen.leave());

test('whoever has the address in the phone book is named, and follows what is changed there', async () => {
  const refreshAddressBook = vi.fn(async () => undefined);
  const links = (address: string, name: string): React.ReactElement => (
    <PhoneBookLinks address={address} name={name} refreshAddressBook={refreshAddressBook} />
  );
  screen = await drawOnPhone(links('bob@alpha.test', 'Bobby'));
  const { controls } = screen.phone;
  await screen.settle(() => controls.openApp());
  await screen.waitFor('Bob Nkemelu');
  await screen.press('Bob Nkemelu');
  await screen.settle(() => controls.saveCard({ recordID: '2', isStarred: true }));
  await screen.settle(() => controls.leaveCards());
  await expect.poll(() => screen.find('Bob Nkemelu, starred')).not.toBeNull();
  expect(refreshAddressBook).toHaveBeenCalled();

  await screen.draw(links('carol@work.test', 'Carol Lindqvist'));
  await screen.waitFor('Link to “Carol Lindqvist”');
  await screen.settle(() => controls.saveCard({ givenName: 'Carol', familyName: 'Lindqvist' }));
  await screen.settle(() => controls.home());
  await screen.settle(() => controls.openApp());
  await screen.waitFor('Add to a phone contact'); // two of them: who is meant?
  await screen.draw(links('dan', 'Dan'));
  await screen.waitFor('Add to a phone contact');
});

test('an iPhone only tells', async () => {
  screen = await drawOnPhone(<PhoneBookLinks address="zoe@x.test" name="Zoe" />, memoryPhone('zoe', { os: 'ios' }));
  await screen.waitFor('No phone contact linked');
});
