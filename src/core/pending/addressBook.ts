import type { Contact } from '../../contacts/contact';
import type { AddressBook, Message } from '../../nuvrartc/types';
import { answers, resolves, standIns } from './standIn';

/** The server's address book: without it every write answers "not done", and contacts stay on the phone. */
export const pendingAddressBook = standIns({
  /** Whether the server's address book has the address. */
  _abIsOnServer: answers<(address: string) => boolean>(false),
  _abMaybeRun: answers<(edge: string) => void>(),
  /** Whether the server's book of the signed-in account has been read. */
  _abHasServerData: answers<() => boolean>(false),
  _abMarkGroupsStale: answers<(reason: string) => void>(),
  _abPurgeDumpDir: resolves<(account: string) => Promise<void>>(),
  _abInstallOriginStamping: answers<(book: AddressBook) => void>(),
  _abOnDataLoaded: answers<() => void>(),
  _abOnDataCacheLoaded: answers<() => void>(),
  _abOnDataUpdated: answers<() => void>(),
  _abOnDataDeleted: answers<(event: unknown) => void>(),
  _abUpdateFailed: answers<(event: unknown) => void>(),
  _abConsolidateExistingUris: resolves<(contact: Contact) => Promise<void>>(),
  _abFindServerContactByUri: answers<(contact: Contact) => { id: string; name: string } | null>(null),
  _abRecordPendingEdit: answers<(address: string, fields: Record<string, unknown>) => void>(),
  _abReplicateToServer: resolves<(contact: Contact) => Promise<void>>(),
  _abPushDeletes: resolves<(contacts: Contact[], reason: string) => Promise<boolean>>(false),
  _abLeaveDeleted: resolves<(contacts: Contact[], reason: string) => Promise<boolean>>(false),
  _abExec:
    resolves<
      (
        label: string,
        operation: (done: (error?: Error | null) => void) => void,
        change: { kind: string; id: string } | null,
      ) => Promise<boolean>
    >(false),
  replicateContact: resolves<(contact: Contact) => Promise<void>>(),
  replicateGroup: resolves<(contact: Contact, restriction: { only: string[] }) => Promise<void>>(),
  handleAddressbookNotify: answers<(message: Message) => void>(),
  _initAvatarStore: answers<() => void>(),
  _avatarBindAccount: answers<() => void>(),
  _avatarRegistered: answers<() => void>(),
  _avatarAttach: answers<(book: AddressBook) => void>(),
  /** Forgets the pictures of a deleted contact, by its server id and its own. */
  _avatarExpunge: answers<(serverId: string, contactId: string) => void>(),
  /** There may be new pictures in the phone book. */
  _avatarPhonebookChanged: answers<() => void>(),
  _applyAvatarChange: resolves<(contact: Contact, change: unknown) => Promise<void>>(),
});
