import type { Contact } from './contact';

/** One number or e-mail address of one card of the phone book. */
export interface PhoneBookEntry {
  id: string;
  uri: string;
  name: string;
  type: 'contact';
  photo: string | null;
  /** "home" or "mobile", as the phone book calls it. */
  label: string;
  tags: ['contact', 'phone' | 'email'];
}

/** From the phone book, by address or name in lower case. */
export type PhoneBookMap = ReadonlyMap<string, string>;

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
  /** Filled when the graveyard is first looked at; newest deletion first. */
  graveyardContacts: Contact[];
  /** Grows each time contacts go to the Deleted folder. */
  gotoDeletedSignal: number;
  /** Asks for the contact editor; `at` tells one request from the next. */
  editContactRequest: { contact: Contact; at: number } | null;
  contactIsSharing: boolean;
  avatarPhotos: PhoneBookMap;
  avatarEmails: PhoneBookMap;
  avatarNames: PhoneBookMap;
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
  graveyardContacts: [],
  gotoDeletedSignal: 0,
  editContactRequest: null,
  contactIsSharing: false,
  avatarPhotos: new Map(),
  avatarEmails: new Map(),
  avatarNames: new Map(),
  incomingContact: null,
});
