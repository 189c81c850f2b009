import type { Contact } from './contact';

/** One address of one card of the phone book. */
export interface PhoneBookEntry {
  id: string;
  uri: string;
  name: string;
  organization?: string;
  photo?: string | null;
  email?: string;
  label?: string;
  [field: string]: unknown;
}

export interface ContactsState {
  allContacts: Contact[];
  /** The phone book's entries. */
  contacts: PhoneBookEntry[];
  contactsLoaded: boolean;
  addresBookLoaded: boolean;
  abPermissionDenied: boolean;
  favoriteUris: string[];
  blockedUris: string[];
  refreshFavorites: boolean;
  /** The contact whose chat is open. */
  selectedContact: Contact | null;
  selectedContacts: string[];
  contactSelectMode: boolean;
  mergeKeeperId: string | null;
  graveyardCount: number;
  contactIsSharing: boolean;
  /** From the phone book, by address. */
  avatarPhotos: Record<string, string>;
  avatarEmails: Record<string, string>;
  avatarNames: Record<string, string>;
  incomingContact: Contact | null;
}

export const firstContactsState = (): ContactsState => ({
  allContacts: [],
  contacts: [],
  contactsLoaded: false,
  addresBookLoaded: false,
  abPermissionDenied: false,
  favoriteUris: [],
  blockedUris: [],
  refreshFavorites: false,
  selectedContact: null,
  selectedContacts: [],
  contactSelectMode: false,
  mergeKeeperId: null,
  graveyardCount: 0,
  contactIsSharing: false,
  avatarPhotos: {},
  avatarEmails: {},
  avatarNames: {},
  incomingContact: null,
});
