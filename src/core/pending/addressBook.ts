import type { Contact } from '../../contacts/contact';
import type { AddressBook } from '../../nuvrartc/types';
import { answers, resolves, standIns } from './standIn';

/** Pictures of contacts on the server. */
export const pendingAddressBook = standIns({
  _initAvatarStore: answers<() => void>(),
  _avatarBindAccount: answers<() => void>(),
  _avatarRegistered: answers<() => void>(),
  _avatarAttach: answers<(book: AddressBook) => void>(),
  /** The server's address book has been applied whole, and nothing more is to come. */
  _avatarOnAddressbookSettled: answers<() => void>(),
  /** Forgets the pictures of a deleted contact, by its server id and its own. */
  _avatarExpunge: answers<(serverId: string, contactId: string) => void>(),
  /** There may be new pictures in the phone book. */
  _avatarPhonebookChanged: answers<() => void>(),
  _applyAvatarChange: resolves<(contact: Contact, change: unknown) => Promise<void>>(),
});
