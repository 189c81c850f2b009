import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isConferenceUri } from '../foundation/addresses';
import { FILE, LOCATION } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { isAudio } from '../foundation/fileKinds';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import type { Row } from '../platform/database';
import { rowDate } from './messageRows';
import { canonicalPeerUri } from './peerAddresses';
import type { Telling } from './readReceipts';

const FAILED_TO_DECRYPT = 3;

/** Receipts under way to one sender. Who was away for long has thousands to send, and other work comes in between. */
const TOLD_AT_ONCE = 50;

/** The newest first. Files that still have to be decrypted were not seen yet. */
const UNCONFIRMED = `
  select rowid, msg_id, from_uri, content_type, metadata, encrypted, disposition_notification, timestamp, unix_timestamp
  from messages
  where account = ? and from_uri = ? and to_uri = ? and rowid < ?
    and received < 2 and direction = 'incoming' and system is null and ifnull(deleted, 0) = 0
    and ifnull(related_action, '') not in ('location_update', 'meeting_update')
    and (encrypted <> 1 or (content_type = '${LOCATION}' and related_action is not null))
  order by rowid desc limit ${TOLD_AT_ONCE}`;

/** Of a conversation that was read, tells all senders so. */
export const seenReceipts = operations({
  /** Answers whether there was anything to confirm. What can't go out now waits for the next time. */
  async _confirmMessages(address: string): Promise<boolean> {
    const { selectedContact } = this.state;
    const contact = selectedContact && this._isOpenChat(address) ? selectedContact : address;
    const senders = new Set(this._addressesOf(contact).map(canonicalPeerUri));
    const confirmed = await Promise.all([...senders].map((sender) => confirmFrom(this, sender)));
    return confirmed.includes(true);
  },

  /**
   * Tells all senders in a conversation that was read. Only then may the user's other devices hear of it, for they tell
   * nobody any more. False when the connection was lost over it.
   */
  async _tellWhatWasRead(address: string): Promise<boolean> {
    if (isConferenceUri(address, this.state.defaultConferenceDomain)) return true;
    await this._confirmMessages(address);
    let isTold = true;
    while (this._tellings.size > 0) if ((await Promise.all(this._tellings)).includes(false)) isTold = false;
    return isTold;
  },

  /** Null when there is nothing to tell now. */
  _confirmMessage(row: Row): Promise<Telling> | null {
    const id = String(row['msg_id']);
    const asked = String(row['disposition_notification'] ?? '');
    const saveOnly = asked !== '' && !asked.split(',').includes('display');
    if (this.messagesConfirmedRead.has(id) || isSound(row) || !(saveOnly || this.canSend())) return null;
    const receipt = {
      id,
      sender: { uri: String(row['from_uri']) },
      timestamp: rowDate(row),
      contentType: String(row['content_type']),
      metadata: row['metadata'],
      saveOnly,
    };
    return this._tellOnce(receipt, row['encrypted'] === FAILED_TO_DECRYPT ? 'error' : 'displayed');
  },
});

/** A voice message counts as seen once it was played. */
function isSound({ content_type, metadata }: Row): boolean {
  if (content_type !== FILE) return false;
  try {
    const file = JSON.parse(String(metadata)) as Partial<FileTransferMetadata>;
    return isAudio(file.filename, file.filetype);
  } catch {
    return false;
  }
}

/** Answers for the newest messages. Older ones follow by themselves, each batch once the one before it was told. */
async function confirmFrom(root: Nuvra, sender: string, before = Number.MAX_SAFE_INTEGER): Promise<boolean> {
  const { accountId } = root.state;
  const session = root._session;
  try {
    const result = await root.ExecuteQuery(UNCONFIRMED, [accountId, sender, canonicalPeerUri(accountId), before]);
    const rows = rowsOf(result);
    const tellings = rows.map(root._confirmMessage).filter((telling) => telling !== null);
    const followed = Promise.all(tellings).then(async (outcomes) => {
      const isInVain = outcomes.length > 0 && !outcomes.some((one) => one === 'told' || one === 'withheld');
      if (rows.length === TOLD_AT_ONCE && !isInVain && session.lasts)
        await confirmFrom(root, sender, Number(rows.at(-1)!['rowid']));
      root._tellings.delete(followed);
      return !outcomes.includes('owed');
    });
    root._tellings.add(followed);
    return tellings.length > 0;
  } catch (error) {
    timestampedLog('[message] unread messages could not be read:', (error as Error).message);
    return false;
  }
}
