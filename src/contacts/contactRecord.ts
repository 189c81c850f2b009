import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { ANONYMOUS_URI, isConferenceUri, normalizeAnonymousUri } from '../foundation/addresses';
import { timestampedLog } from '../foundation/log';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import type { Contact } from './contact';
import { contactAddress, nameFromAddress } from './contactAddress';
import { storedFields } from './contactRow';
import { without } from './contactTags';
import { isSameAddress } from './conversationRows';
import { noteStored } from './recordVersions';

export interface NewContactOptions {
  /** Who asks, for the log. */
  src?: string;
  id?: string;
  name?: string;
  organization?: string;
  /** The contact's row, when it is stored already. */
  sqlItem?: Row;
}

/** Repairs wait until the load that found them is over. */
const REPAIR_AFTER_MS = 3000;
const olderDirections = new Map([
  ['received', 'incoming'],
  ['placed', 'outgoing'],
]);

/** Builds records in memory; nothing here stores them. */
export const contactRecords = operations({
  /** Null for an address at which nobody can be reached. */
  newContact(address: string, name: string | null = null, options: NewContactOptions = {}): Contact | null {
    const typed = address.trim().toLowerCase();
    const anonymous = normalizeAnonymousUri(typed) === ANONYMOUS_URI;
    const isPerson =
      !isSameAddress(typed, this.state.accountId) && !isConferenceUri(typed, this.state.defaultConferenceDomain);
    const contact: Contact = {
      id: options.id || '',
      remote_id: '',
      uri: typed,
      uris: [],
      name: name || options.name || (anonymous ? 'Anonymous caller' : nameFromAddress(typed)),
      organization: options.organization || '',
      email: '',
      photo: null,
      publicKey: null,
      direction: '',
      tags: [],
      participants: [],
      unread: [],
      lastCallId: null,
      lastCallMedia: [],
      lastCallDuration: 0,
      lastCallTimestamp: null,
      lastMessage: null,
      lastMessageId: null,
      timestamp: new Date(),
      properties: {},
      localProperties: isPerson ? { isStranger: true } : {},
      conference: false,
      deleted: false,
      deletedTimestamp: null,
      storagePurged: null,
      storage: 0,
      prettyStorage: null,
      messagesMetadata: {},
      locationData: {},
    };
    if (options.sqlItem) fillFromRow(this, contact, options.sqlItem);
    const usable = this.sanitizeContact(typed, contact);
    if (!usable) console.log('[contacts] nobody can be reached at', typed, options.src ?? '');
    else if (options.sqlItem) noteStored(usable);
    return usable;
  },

  /** Changes the record in place. What a backup or another device left out is added. */
  sanitizeContact(address: string, contact: Contact): Contact | null {
    const { defaultConferenceDomain, defaultDomain } = this.state;
    const uri = contactAddress(address, defaultDomain);
    if (!uri) return null;
    const tags = distinct(contact.tags);
    return Object.assign(contact, {
      id: contact.id || phone.crypto.uuid(),
      uri,
      uris: contact.uris ?? [],
      conference: contact.conference ?? false,
      tags: isConferenceUri(uri, defaultConferenceDomain) ? without(tags, 'messages', 'chat') : tags,
      direction: olderDirections.get(contact.direction ?? '') ?? contact.direction,
      timestamp: contact.timestamp instanceof Date ? contact.timestamp : new Date(contact.timestamp ?? Date.now()),
      participants: distinct(contact.participants),
      unread: distinct(contact.unread),
      lastCallMedia: distinct(contact.lastCallMedia),
    });
  },

  /** For an address that was searched and that nobody is stored under. */
  newSyntheticContact(address: string, name: string | null = null, options: NewContactOptions = {}): Contact | null {
    const contact = this.newContact(address, name, options);
    return contact && Object.assign(contact, { organization: options.organization || '', tags: ['synthetic'] });
  },

  /** The setting of this phone decides, and the tag follows it: in memory at once, on the disk a little later. */
  _queueAutoAnswerTagRepair(contact: Contact, reason: string): void {
    const { id, uri } = contact;
    if (!uri || this._autoAnswerRepairs.has(uri)) return;
    timestampedLog('[contacts] auto-answer:', reason, uri);
    this._autoAnswerRepairs.set(uri, id);
    this._stopAutoAnswerRepairs?.();
    this._stopAutoAnswerRepairs = this._session.after(REPAIR_AFTER_MS, this._repairAutoAnswerTags);
  },

  /** Saves the contacts as they are by now: the records that were queued may be outdated. */
  _repairAutoAnswerTags(): void {
    const ids = [...this._autoAnswerRepairs.values()];
    this._autoAnswerRepairs.clear();
    for (const id of ids) {
      const contact = this.contactIndex.get(id);
      if (contact) void this.saveNuvraContact(contact.uri, contact, 'autoanswerTagRepair');
    }
  },
});

function fillFromRow(root: Nuvra, contact: Contact, row: Row): void {
  const stored = storedFields(row);
  Object.assign(contact, stored, { id: String(row['contact_id']) });
  if (!root._abPhotoUsable(contact.photo)) contact.photo = null;
  const allowed = contact.localProperties?.autoanswer === true;
  const tagged = contact.tags.some((tag) => tag.toLowerCase() === 'autoanswer');
  if (allowed === tagged) return;
  contact.tags = allowed ? [...contact.tags, 'autoanswer'] : without(contact.tags, 'autoanswer');
  root._queueAutoAnswerTagRepair(contact, allowed ? 'missing tag restored' : 'stale tag removed');
}

function distinct(items: readonly string[] = []): readonly string[] {
  return items.length > 1 ? [...new Set(items)] : items;
}
