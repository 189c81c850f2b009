import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import {
  ACCOUNT_DELETE_REQUEST,
  ADDRESSBOOK_UPDATE,
  CALL_RECORD,
  CONTACT_UPDATE,
  CONVERSATION_READ,
  DATA_EXPORT,
  FILES_PURGE_REQUEST,
  isControlType,
  KEY_IMPORTED,
  METADATA,
  PRIVATE_KEY,
  PUBLIC_KEY,
  RECEIPT,
  REQUEST,
  ZRTP_NEGOTIATION,
} from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { parseMetadataRecord } from '../messaging/metadataRecords';
import type { JournalEntry } from '../nuvrartc/types';
import { journalRemovals } from './journalOperations';
import type { Replay } from './journalReplay';
import type { RemovalTimes } from './removalNotes';

/** The user looks at a covered screen meanwhile. */
const KEY_WITHIN_MS = 5000;

/** Entries that become no message here: news of the moment, or for others in the house. */
const passing = new Set([
  ACCOUNT_DELETE_REQUEST,
  ADDRESSBOOK_UPDATE,
  CALL_RECORD,
  CONTACT_UPDATE,
  CONVERSATION_READ,
  DATA_EXPORT,
  FILES_PURGE_REQUEST,
  KEY_IMPORTED,
  PUBLIC_KEY,
  RECEIPT,
  REQUEST,
  ZRTP_NEGOTIATION,
]);

/** Sorts the journal's entries, and hands on those that are no messages. */
export const journalNotices = operations({
  /** Whether the entry is a message that the user may want to find here. */
  _isKept({ content, contentType, sender, state }: JournalEntry): boolean {
    const isOwn = this._isOwnAddress(sender.uri);
    const isPassing = passing.has(contentType) || isControlType(contentType) || journalRemovals.has(contentType);
    if (isPassing || (isOwn && contentType === PRIVATE_KEY) || content.startsWith('?OTR')) return false;
    // What was delivered had come before the block, and is missing only here.
    return state === 'delivered' || state === 'displayed' || !this.isBlockedUri(sender.uri);
  },

  /** 0 for a conversation that never was. */
  _removedUntil(removals: RemovalTimes, address: string): number {
    if (removals.size === 0) return 0;
    const forms = [address, ...this._phoneNumberVariants(address)];
    // It may come as it is dialled at home, where no contact has it.
    if (!forms.some((form) => this.contactIndex.get(form))) forms.push(this._abStoredUri(address));
    return Math.max(...forms.map((form) => removals.get(form.toLowerCase()) ?? 0));
  },

  /** Tells a recording of a call, which travels between the user's own devices, to whom it belongs. */
  async _placeRecording(replay: Replay, { content, contentType, sender }: JournalEntry): Promise<void> {
    if (contentType !== METADATA || !this._isOwnAddress(sender.uri)) return;
    const record = parseMetadataRecord(content);
    if (record?.action !== 'call_recording') return;
    await (replay.keysKnown ??= this._keysOnceKnown(KEY_WITHIN_MS));
    await this.placeCallRecording(record);
  },

  _takeNotice(entry: JournalEntry): void {
    const { content, contentType, id, sender } = entry;
    if (this.isBlockedUri(sender.uri)) return;
    if (contentType === CALL_RECORD) {
      this._handleCallDetailRecord(entry).catch((error: Error) => timestampedLog('[journal]', id, error.message));
    } else if (contentType === REQUEST && !this._isOwnAddress(sender.uri) && isOpenRequest(this, entry)) {
      this._handleNuvraRequest(sender.uri, content, { viaPush: false, messageId: id });
    }
  },

  /** Of each sender's the newest. */
  async _takePublicKeys(entries: readonly JournalEntry[]): Promise<void> {
    const keys = entries.filter(
      ({ contentType, sender }) =>
        contentType === PUBLIC_KEY && !this._isOwnAddress(sender.uri) && !this.isBlockedUri(sender.uri),
    );
    const newest = new Map(keys.map(({ content, sender }) => [sender.uri.toLowerCase(), content]));
    for (const [sender, key] of newest) await this.savePublicKeySync(sender, key);
  },
});

/** The journal repeats requests. */
function isOpenRequest(root: Nuvra, { content, id }: JournalEntry): boolean {
  try {
    const { expires } = JSON.parse(content) as { expires?: number | string };
    return new Date(expires ?? Number.NaN).getTime() > Date.now() && !root._locationEngine.isRequestHandled(id);
  } catch {
    return false;
  }
}
