import { expect, test } from 'vitest';
import type { PhoneBookCard } from '../src/platform/phoneBook';
import { openTown } from './kit';

const SCRIPT = '<script>document.title = "taken over"</script>';

const card = (givenName: string, ...emails: string[]): PhoneBookCard => ({
  recordID: givenName,
  givenName,
  familyName: '',
  company: '',
  hasThumbnail: false,
  thumbnailPath: '',
  phoneNumbers: [],
  emailAddresses: emails.map((email) => ({ label: 'home', email })),
});

test('somebody called "constructor", a script for a name and a card without a number are listed like everybody', async () => {
  const town = await openTown();
  const phoneBook = [card('Nowhere'), card('Grandma', 'nan@home.test')];
  const alice = await town.signIn('alice', { phoneBook });
  await town.server.controls.injectMessage({
    sender: 'constructor@alpha.test',
    receiver: alice.address,
    contentType: 'text/plain',
    content: 'Is anybody there?',
    timestamp: new Date().toISOString(),
  });
  await alice.nuvra.saveContactByUser({ uri: 'eve', displayName: SCRIPT });
  await alice.shows('ConstructorIs anybody there?');
  await alice.shows(SCRIPT);
  expect(document.querySelector('script')).toBeNull();

  alice.nuvra.toggleSearchContacts();
  await expect.poll(() => alice.nuvra.state.contacts.map(({ name }) => name)).toEqual(['Grandma']);
  const field = document.querySelector<HTMLInputElement>('[aria-label="Enter address"]')!;
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, 'grandma');
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await alice.shows('nan@home.test');
});
