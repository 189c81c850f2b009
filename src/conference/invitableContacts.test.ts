import { expect, test } from 'vitest';
import type { Contact } from '../contacts/contact';
import { filterInvitableContacts, isBridge } from './invitableContacts';

const contact = (uri: string, more: Partial<Contact> = {}): Contact =>
  ({ uri, name: '', email: '', photo: null, tags: [], ...more }) as unknown as Contact;

test('only people can be invited, each once, with the fullest record, by name', () => {
  const contacts = [
    contact('zoe@alpha.test'),
    contact('Bob@alpha.test', { name: 'Bob' }),
    contact('bob@alpha.test', { name: 'Bob', photo: 'p' }),
    contact('ALICE@alpha.test'),
    contact('+31201234567'),
    contact('31201234567'),
    contact('x@guest.alpha.test'),
    contact('tea@videoconference.alpha.test'),
    contact('anna@alpha.test', { name: 'Änna', tags: ['blocked'] }),
    contact('echo@alpha.test', { tags: ['test'] }),
  ];
  const invitable = filterInvitableContacts(contacts, 'alice@alpha.test');
  expect(invitable.map(({ uri, photo }) => [uri, photo])).toEqual([
    ['bob@alpha.test', 'p'],
    ['zoe@alpha.test', null],
  ]);
});

test.each([
  ['bridge@conference.alpha.test', true],
  ['PSTN-Bridge@alpha.test', true],
  ['bridget@alpha.test', false],
  ['anna.cambridge@alpha.test', false],
])('%s is a bridge: %s', (address, is) => expect(isBridge(address)).toBe(is));
