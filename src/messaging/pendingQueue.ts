import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isConferenceUri } from '../foundation/addresses';
import { parseChatMetadata } from '../foundation/chatMetadata';
import { FILE, LOCATION } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import type { Row } from '../platform/database';
import { rowDate } from './messageRows';
import { canonicalPeerUri } from './peerAddresses';

const CONTACTS_WITHIN_MS = 10_000;

/** What could not leave goes out now: after each registration, and when the connection comes that it waited for. */
export const pendingQueue = operations({
  async sendPendingMessages(): Promise<void> {
    // Without a report since, nobody knows whether the server still has it.
    for (const [id, progress] of this._textsUnderway) if (progress === 'answered') this._textsUnderway.delete(id);
    void this._sendWaitingTexts();
    if (this._sendPendingRunning) return;
    this._sendPendingRunning = true;
    await this._sendPendingMessagesInner(this._sendPendingFiles, this._sendOwedReceipts);
    this._sendPendingRunning = false;
    // These may wait for the address book, and must not hold up what is sent meanwhile.
    await this._sendPendingMessagesInner(this._sendPendingLocations);
  },

  /** Everything but the texts, which have a line of their own. */
  async _sendPendingMessagesInner(...steps: (() => Promise<void>)[]): Promise<void> {
    const session = this._session;
    for (const step of steps) {
      if (!session.lasts) return;
      try {
        await step();
      } catch (error) {
        timestampedLog('[message] pending messages could not be read:', (error as Error).message);
      }
    }
  },

  /** Rows that name nobody can't go anywhere: they are removed on the way. */
  async _sendPendingFiles(): Promise<void> {
    for (const row of await loadPendingRows(
      this,
      `content_type = '${FILE}' or msg_id = '' or ifnull(to_uri, '') = ''`,
    )) {
      if (this.signOut) return;
      const id = String(row['msg_id']);
      const peer = String(row['to_uri'] ?? '');
      if (!id) await this.deleteRawMessage(Number(row['rowid']));
      else if (!peer) await this.deleteMessage(id, '', false);
      else if (!isConferenceUri(peer, this.state.defaultConferenceDomain)) await sendPendingFile(this, id, peer, row);
    }
  },

  async _sendPendingLocations(): Promise<void> {
    const rows = await loadPendingRows(this, `content_type = '${LOCATION}' and msg_id <> '' and to_uri <> ''`);
    if (rows.length === 0) return;
    const session = this._session;
    await this.waitForContactsLoaded(CONTACTS_WITHIN_MS);
    if (!session.lasts) return;
    const peers = new Set(rows.map(({ to_uri }) => String(to_uri)));
    await Promise.all(
      [...peers].map((peer) => this._locationTurns.take(peer, () => this._sendPendingLocationsTo(peer))),
    );
  },

  /**
   * In the contact's turn, oldest first. Whatever is new calls it right before it leaves itself, as `next`: the line may have
   * come back while it was sealed and stored.
   */
  async _sendPendingLocationsTo(peer: string, next = ''): Promise<void> {
    const session = this._session;
    if (!this.canSend() || isConferenceUri(peer, this.state.defaultConferenceDomain)) return;
    await this._hearOfEnds();
    const waiting = `content_type = '${LOCATION}' and msg_id not in ('', ?) and to_uri = ?`;
    const rows = await loadPendingRows(this, waiting, next, peer);
    if (rows.length > 0) this._blocksHeard = null; // somebody may have been blocked while they waited
    await (this._blocksHeard ??= this._hearOfBlocks());
    for (const row of rows) {
      if (!session.lasts || !this.canSend()) return;
      await this._resendLocationRow(row, rowDate(row));
    }
  },

  /** Tells the senders what they were not told when their messages came. */
  async _sendOwedReceipts(): Promise<void> {
    const result = await this.ExecuteQuery(
      `select msg_id, from_uri, content_type, timestamp, unix_timestamp from messages
       where account = ? and direction = 'incoming' and received = 0 and system is null and ifnull(deleted, 0) = 0`,
      [this.state.accountId],
    );
    for (const row of rowsOf(result)) {
      const receipt = {
        id: String(row['msg_id']),
        timestamp: rowDate(row),
        sender: { uri: String(row['from_uri']) },
        contentType: String(row['content_type']),
      };
      void this.sendDispositionNotification(receipt, 'delivered', true);
    }
  },
});

async function sendPendingFile(root: Nuvra, id: string, peer: string, { metadata }: Row): Promise<void> {
  const file = parseChatMetadata(String(metadata));
  if (!file) await root.deleteMessage(id, peer);
  else if (file.call_recording) await root._changeMessageRow(id, { pending: 0 });
  else {
    const transfer = file as FileTransferMetadata;
    await root
      ._finishStaging(transfer)
      .catch((error: Error) => timestampedLog('[file]', id, 'is not where it leaves from:', error.message));
    void root.uploadFile(transfer);
  }
}

function loadPendingRows(root: Nuvra, which: string, ...values: string[]): Promise<Row[]> {
  const { accountId } = root.state;
  return root
    .ExecuteQuery(
      `select rowid, * from messages
     where account = ? and from_uri = ? and pending = 1 and ifnull(deleted, 0) = 0 and (${which}) order by rowid`,
      [accountId, canonicalPeerUri(accountId), ...values],
    )
    .then(rowsOf);
}
