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

/** The signed-in account's own people, and what the user is about to do with them. */
interface ContactsStateOfAccount {
  allContacts: Contact[];
  contactsLoaded: boolean;
  favoriteUris: string[];
  blockedUris: string[];
  /** The contact whose chat is open. */
  selectedContact: Contact | null;
  selectedContacts: string[];
  contactSelectMode: boolean;
  mergeKeeperId: string | null;
  graveyardCount: number;
  /** Filled when the graveyard is first looked at; newest deletion first. */
  graveyardContacts: Contact[];
  /** Asks for the contact editor; `at` tells one request from the next. */
  editContactRequest: { contact: Contact; at: number } | null;
  contactIsSharing: boolean;
}

export interface ContactsState extends ContactsStateOfAccount {
  /** The phone book's entries. */
  contacts: PhoneBookEntry[];
  addresBookLoaded: boolean;
  abPermissionDenied: boolean;
  refreshFavorites: boolean;
  /** Grows each time contacts go to the Deleted folder. */
  gotoDeletedSignal: number;
  avatarPhotos: PhoneBookMap;
  avatarEmails: PhoneBookMap;
  avatarNames: PhoneBookMap;
}

export const contactsStateOfAccount = (): ContactsStateOfAccount => ({
  allContacts: [],
  contactsLoaded: false,
  favoriteUris: [],
  blockedUris: [],
  selectedContact: null,
  selectedContacts: [],
  contactSelectMode: false,
  mergeKeeperId: null,
  graveyardCount: 0,
  graveyardContacts: [],
  editContactRequest: null,
  contactIsSharing: false,
});

export const firstContactsState = (): Omit<ContactsState, keyof ContactsStateOfAccount> => ({
  contacts: [],
  addresBookLoaded: false,
  abPermissionDenied: false,
  refreshFavorites: false,
  gotoDeletedSignal: 0,
  avatarPhotos: new Map(),
  avatarEmails: new Map(),
  avatarNames: new Map(),
});
