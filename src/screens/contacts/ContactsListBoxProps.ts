import type { Contact } from '../../contacts/contact';
import type { NewContactOptions } from '../../contacts/contactRecord';
import type { PhoneBookEntry } from '../../contacts/state';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { ChatBoxProps, ListingProps, RecorderProps } from '../chat/ChatBoxProps';

/** Who can be listed. */
export interface ContactListProps {
  allContacts: Contact[];
  graveyardContacts: Contact[];
  favoriteUris: string[];
  blockedUris: string[];
  defaultConferenceDomain: string;
  myInvitedParties: Record<string, string[]>;
  /** By address: the open chat's messages. */
  messages: Record<string, ChatMessage[]>;
}

/** Contacts are picked to share something with them, to invite them, or to change them together. */
export interface ContactPickingProps {
  shareToContacts: boolean;
  contactSelectMode: boolean;
  selectedContacts: string[];
  mergeKeeperId: string | null;
  /** Whose messages or files are being shared. */
  sourceContact: Contact | null;
}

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

export interface ContactListOperations {
  newContactFunc(address: string, name?: string | null, options?: NewContactOptions): Contact | null;
  refreshAccountInfo(): Promise<unknown>;
  toggleBlocked(contact: Contact): void;
  reviveContact(contact: Contact): Promise<void>;
  editDeletedContact(contact: Contact): void;
  blockDeletedContact(contact: Contact): Promise<void>;
  hardDeleteContacts(addresses: string[]): Promise<void>;
  deletedContactsMessageCount(addresses: string[]): Promise<number | null>;
  contactHasStoredMessages(address: string): Promise<boolean>;
  ejectContact(contact: Contact): Promise<void>;
}

/** The list hands all of it on to the chat when a contact is selected. */
export interface ContactsListBoxProps
  extends ChatBoxProps,
    FromHomeScreen,
    ContactListProps,
    ContactPickingProps,
    ContactListOperations {}
