import { Turns } from '../foundation/turns';
import type { UriRules } from '../foundation/uriRules';
import { ContactIndex } from './contactIndex';
import type { DeletionBurst } from './deletionBurst';

export const contactsFields = () => ({
  _abBootAt: Date.now(),
  _madeAddressRules: null as UriRules | null,
  /** The phone book was read in this run. */
  _abPhonebookRead: false,
  /** The user has answered whether the app may read it. */
  _phoneBookAskedFor: false,
  /** Names of dumps, each with its account. */
  _abStoreDumped: new Set<string>(),
  /** Telephone numbers whose other spelling was logged. */
  _loggedPstnForms: new Set<string>(),
});

export const contactsOfAccount = () => ({
  /** Follows `allContacts`. */
  contactIndex: new ContactIndex(),
  /** Whose contacts were loaded last. */
  _contactsAccountId: null as string | null,
  /** While many contacts are written at once: who does it loads them all again at the end. */
  _abBulkMode: false,
  /** By id, and then by address. */
  _contactTurns: new Turns(),
  /** Address → id of contacts whose tag is to be saved. */
  _autoAnswerRepairs: new Map<string, string>(),
  _stopAutoAnswerRepairs: null as (() => void) | null,
  /** Ids of contacts that are being deleted for good. */
  _deletingContacts: new Set<string>(),
  _deleteBurst: null as DeletionBurst | null,
  _stopBurstTimer: null as (() => void) | null,
  /** Address → when the graveyard was last asked for it, and had nobody there. */
  _reviveCheckedAt: new Map<string, number>(),
  /** By address. */
  _revivalTurns: new Turns(),
  _abHealedAccounts: new Set<string>(),
});
