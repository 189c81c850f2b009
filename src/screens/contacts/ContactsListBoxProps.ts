import type { Contact } from '../../contacts/contact';
import type { PhoneBookEntry } from '../../contacts/state';
import type { ChatBoxProps, ListingProps, RecorderProps } from '../chat/ChatBoxProps';
import type { contactListProperties } from './route';

/** What the home screen itself adds to the properties that it gets. */
export interface FromHomeScreen extends ListingProps, RecorderProps {
  /** The phone book. */
  contacts: PhoneBookEntry[];
  contactSource: 'nuvra' | 'ab';
  /** A category, or a tag that the user made. */
  contactsFilter: string | null;
  periodFilter: 'recent' | null;
  setTargetUri(address: string, contact?: Contact | null): void;
  onLongPressContact(contact: Contact): void;
}

/** The list hands all of it on to the chat when a contact is selected. */
export interface ContactsListBoxProps extends ChatBoxProps, FromHomeScreen, ReturnType<typeof contactListProperties> {}
