import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import type { Contact } from '../../contacts/contact';
import { ContactsListBox } from './ContactsListBox';
import type { ContactsListBoxProps } from './ContactsListBoxProps';

let screen: Drawn;
afterEach(() => screen.leave());

const contact = (uri: string, more: Partial<Contact> = {}): Contact =>
  ({ id: uri, uri, uris: [], name: '', tags: [], unread: [], timestamp: new Date(), ...more }) as Contact;
const bob = contact('bob@alpha.test', { deletedTimestamp: '2024-01-01', name: ' ' });

const props = (change: Partial<ContactsListBoxProps>): ContactsListBoxProps =>
  ({
    allContacts: [bob],
    contacts: [],
    graveyardContacts: [],
    blockedUris: [],
    selectedContacts: [],
    activeLocationShares: {},
    incomingLocationShareUris: {},
    contactsFilter: null,
    defaultDomain: 'alpha.test',
    defaultConferenceDomain: 'conference.alpha.test',
    targetUri: '',
    fontScale: 1,
    isLandscape: false,
    isTablet: false,
    ...change,
  }) as ContactsListBoxProps;

test('who is deleted comes back, or goes for good with all messages', async () => {
  const [reviveContact, hardDeleteContacts] = [vi.fn(), vi.fn()];
  const deletedContactsMessageCount = vi.fn().mockResolvedValueOnce(1).mockRejectedValueOnce(new Error('busy'));
  const operations = { reviveContact, hardDeleteContacts, deletedContactsMessageCount };
  screen = await drawOnPhone(<ContactsListBox {...props({ contactsFilter: 'deleted', ...operations })} />);
  await screen.press('Bob, bob@alpha.test');
  expect(screen.text()).toContain('bob@alpha.test\n\nSend to graveyard');
  expect(screen.text()).toContain('removes it from the server, with its 1 message.');
  await screen.press('Send to graveyard');
  expect(hardDeleteContacts).toHaveBeenCalledExactlyOnceWith(['bob@alpha.test']);

  await screen.press('Bob, bob@alpha.test');
  expect(screen.text()).toContain('removes it from the server.');
  await screen.press('Restore');
  expect(reviveContact).toHaveBeenCalledExactlyOnceWith(bob);
});

test('an entry of the phone book becomes a contact when it is tapped', async () => {
  const setTargetUri = vi.fn();
  const newContactFunc = (uri: string, name?: string | null): Contact =>
    contact(uri.replace(/^00/, '+'), { name: name! });
  const face = { photo: 'file:///phone-book/dentist.jpg' };
  const card = { id: 'card', uri: '003120123', name: 'Dentist', type: 'contact', tags: ['contact', 'phone'], ...face };
  const change = { contactSource: 'ab', contacts: [card], newContactFunc, setTargetUri } as never;
  screen = await drawOnPhone(<ContactsListBox {...props(change)} />);
  await screen.press('Dentist, 003120123');
  expect(setTargetUri).toHaveBeenLastCalledWith(
    '003120123',
    expect.objectContaining({ uri: '+3120123', name: 'Dentist', ...face }),
  );

  // What is picked carries the address that the list compares.
  await screen.draw(<ContactsListBox {...props({ ...(change as object), inviteContacts: true })} />);
  await screen.press('Dentist, 003120123');
  expect(setTargetUri).toHaveBeenLastCalledWith('003120123', expect.objectContaining({ uri: '003120123' }));
});
