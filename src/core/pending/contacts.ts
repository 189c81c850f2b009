import type { Contact } from '../../contacts/contact';
import type { PhoneBookEntry } from '../../contacts/state';
import { answers, resolves, standIns } from './standIn';

export interface NewContactOptions {
  src?: string;
  id?: string;
  name?: string;
  organization?: string;
  sqlItem?: Record<string, unknown>;
}

export const pendingContacts = standIns({
  newContact: answers<(address: string, name?: string | null, options?: NewContactOptions) => Contact | null>(null),
  sanitizeContact: answers<(address: string, contact: Contact) => Contact | null>(null),
  newSyntheticContact:
    answers<(address: string, name?: string | null, options?: NewContactOptions) => Contact | null>(null),
  saveNuvraContact: resolves<(address: string, contact?: Contact | null, origin?: string | null) => Promise<void>>(),
  updateNuvraContact: resolves<(contact: Contact, origin?: string | null) => Promise<void>>(),
  waitForContactsLoaded: resolves<(timeoutMs?: number) => Promise<boolean>>(false),
  updateFavorite: answers<(address: string, flag: boolean | null) => void>(),
  updateBlocked: answers<(address: string, flag: boolean | null) => void>(),
  loadNuvraContacts: resolves<(origin: string, force?: boolean) => Promise<void>>(),
  buildContactIndex: answers<() => void>(),
  lookupContact: answers<(address: string, create?: boolean, save?: boolean) => Contact | null>(null),
  lookupContacts: answers<(address: string) => Contact[]>([]),
  updateContactInState: answers<(contact: Contact) => void>(),
  /** Over all addresses of the contacts tagged "blocked". */
  isBlockedUri: answers<(address: string) => boolean>(false),
  toggleFavorite: answers<(contact: Contact) => void>(),
  toggleBlocked: answers<(contact: Contact) => void>(),
  toggleAutoAnswer: answers<(contact: Contact, replicate?: boolean) => void>(),
  toggleCaregiver: answers<(contact: Contact, replicate?: boolean) => void>(),
  saveContactByUser: resolves<(form: Record<string, unknown>, contact?: Contact | null) => Promise<void>>(),
  saveVideoCallPrefs: resolves<(address: string, preferences: Record<string, unknown>) => Promise<void>>(),
  softDeleteContacts: resolves<(addresses: string[]) => Promise<void>>(),
  restoreContacts: resolves<(addresses: string[]) => Promise<void>>(),
  restoreGraveyardContacts: resolves<(addresses: string[]) => Promise<void>>(),
  _reviveContact: resolves<(contact: Contact) => Promise<void>>(),
  refreshGraveyardCount: resolves<() => Promise<void>>(),
  _finalizeContactTombstone: resolves<(contact: Contact, reason?: string) => Promise<boolean>>(false),
  _reviveDeletedContactForActivity:
    resolves<
      (address: string, timeMs: number, activity: string, options?: { skipTombstone?: boolean }) => Promise<void>
    >(),
  _setMessagesDeletedForUri: resolves<(address: string, flag: 0 | 1, untilMs?: number) => Promise<void>>(),
  _newestMessageMsForUri: resolves<(address: string) => Promise<number>>(0),
  _dumpDeletedContacts: resolves<() => Promise<void>>(),
  _purgeContactStorage: resolves<(contact: Contact) => Promise<void>>(),
  _removeContactFiles: resolves<(address: string) => Promise<void>>(),
  _auditContactEvent:
    answers<(kind: string, contact: Pick<Contact, 'uri' | 'id'>, reason: string, detail?: string) => void>(),
  toggleSearchContacts: answers<() => void>(),
  loadPhoneAddressBook: resolves<() => Promise<void>>(),
  lookupABContacts: answers<(term: string) => PhoneBookEntry[]>([]),
  _abApplyPhotosToContacts: resolves<() => Promise<void>>(),
  _phoneNumberVariants: answers<(address: string) => string[]>([]),
  healContactStore: resolves<(edge?: string) => Promise<void>>(),
  addChatContacts: resolves<() => Promise<void>>(),
  createTestNumbers: answers<() => void>(),
  _abMarkImportFinished: answers<(account?: string) => void>(),
});
