/*
 * Sends and takes in two kinds of notes about audio files: their peaks and the share that was
 * heard. Outgoing notes become metadata messages in _sendAboutFile. Incoming ones pass through
 * updateMetadataFromRemote, which loads the transfer, checks who is speaking and then changes the
 * transfer. Peaks that come before their file wait in _waitingPeaks until _applyPendingPeaks takes
 * them up.
 */
import { hasTag } from '../contacts/contactTags';
import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { METADATA } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import { parseMetadataRecord } from '../messaging/metadataRecords';
import { canonicalPeerUri } from '../messaging/peerAddresses';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import { type AudioPeaks, parsePeaks, quarterOf } from './audioPeaks';
import { peerOf } from './transferPaths';

/** What travels beside voice messages and recordings: how they look, and how far they were heard. */
export const audioMetadata = operations({
  async sendPeaksMessage(address: string, id: string, peaks: AudioPeaks): Promise<void> {
    // Parsed on the way out as well, so what is sent has the shape that the receiving side
    // accepts. Peaks without a single level are not sent.
    const value = parsePeaks(peaks);
    if (!address || !id || !value || value.l.length + value.r.length === 0) return;
    try {
      await this._sendAboutFile(address, id, 'peaks', value);
    } catch (error) {
      timestampedLog('sendPeaksMessage error:', (error as Error).message);
    }
  },

  /** Tells the sender when another quarter was heard. */
  async sendConsumedMessage(transfer: FileTransferMetadata, percent: number): Promise<void> {
    const { accountId: account, accountSetting } = this.state;
    const { call_recording, consumed = 0, sender, transfer_id } = transfer;
    // Rounded down to a quarter: at 60 percent this is 50. If 25 was noted before, 50 is sent; at
    // 70 it is 50 again and nothing happens.
    const heard = quarterOf(percent);
    if (heard <= consumed || call_recording || isSameAddress(sender.uri, account)) return;
    // Noted here before it is sent, and also when it may not be sent. That is why the same quarter
    // is not handled twice.
    await this._changeTransfer(account, transfer, { consumed: heard });
    const contact = this.lookupContact(sender.uri);
    // Only an explicit false turns receipts off; a missing setting allows them. The tag "noread"
    // forbids them for a single contact.
    const mayHear = accountSetting['privacy']?.['readReceipts'] !== false && !(contact && hasTag(contact, 'noread'));
    if (mayHear) await this._sendAboutFile(sender.uri, transfer_id, 'consumed', heard);
  },

  // The metadata has its own id, which is also that of the message, while messageId names the file
  // it speaks of.
  async _sendAboutFile(address: string, messageId: string, action: string, value: unknown): Promise<void> {
    const [metadataId, createdAt] = [phone.crypto.uuid(), new Date()];
    const metadata = { messageId, metadataId, action, value, timestamp: createdAt.toISOString() };
    const message = {
      _id: metadataId,
      key: metadataId,
      createdAt,
      direction: 'outgoing' as const,
      contentType: METADATA,
      text: JSON.stringify(metadata),
      metadata,
      user: {},
    };
    await this.sendMessage(address, message, METADATA);
  },

  /** Only the two who have the file, and the user's own devices, can say something about it. */
  async updateMetadataFromRemote(
    id: string,
    action: string,
    value: unknown,
    sender: string | null = null,
  ): Promise<void> {
    const { accountId: account } = this.state;
    // Without a sender the note counts as one from the user's own account.
    const teller = sender ?? account;
    try {
      if (action === 'peaks') await takePeaks(this, account, id, parsePeaks(value), teller);
      else if (action === 'consumed') await takeConsumed(this, account, id, Number(value), teller);
    } catch (error) {
      timestampedLog('[file]', id, 'did not take its', `${action}:`, (error as Error).message);
    }
  },

  /** A file has come whose peaks may have been faster: the newest count. */
  async _applyPendingPeaks(id: string): Promise<void> {
    const waiting = this._waitingPeaks.get(id);
    // Removed before the replay, because takePeaks puts an entry back if the transfer still can't
    // be loaded. Removing it afterwards would lose that entry.
    this._waitingPeaks.delete(id);
    // Oldest first, each overwriting the one before, and the one from memory comes last. So the
    // newest permitted peaks remain.
    for (const { content, from_uri } of await loadStoredPeaks(this, id)) {
      const record = parseMetadataRecord(content);
      if (record) await this.updateMetadataFromRemote(id, 'peaks', record.value, String(from_uri));
    }
    if (waiting) await this.updateMetadataFromRemote(id, 'peaks', waiting.peaks, waiting.sender);
  },
});

/**
 * What was heard can only grow. The comparison is negated so that NaN, from a value that is no
 * number, is turned away too; with "<=" it would get through. A value of 130 is stored as 100.
 */
async function takeConsumed(root: Nuvra, account: string, id: string, percent: number, sender: string): Promise<void> {
  const transfer = await root._loadTransfer(account, id);
  if (!transfer || !mayTell(account, transfer, sender) || !(percent > (transfer.consumed ?? 0))) return;
  await root._changeTransfer(account, transfer, { consumed: Math.min(percent, 100) });
}

/** Found by the file. For the sake of the order alone, the database would read all messages instead. */
async function loadStoredPeaks(root: Nuvra, id: string): Promise<Row[]> {
  // The plus makes an expression of the column, so a plain index on it can't serve the order and
  // the search goes by the file.
  const query = `select content, from_uri from messages
    where account = ? and related_msg_id = ? and related_action = 'peaks' order by +unix_timestamp`;
  return root.ExecuteQuery(query, [root.state.accountId, id]).then(rowsOf, () => []);
}

/**
 * The spectrum is a field of its own beside the peaks, and is left out altogether when there is
 * none.
 */
const fieldsOf = ({ spectrum, ...peaks }: AudioPeaks): Partial<FileTransferMetadata> =>
  spectrum ? { peaks, spectrum } : { peaks };

/**
 * Addresses are brought to one canonical form first, since the same person can be written in more
 * than one way.
 */
function mayTell(account: string, transfer: FileTransferMetadata, sender: string): boolean {
  const [told, own, peer] = [sender, account, peerOf(account, transfer)].map(canonicalPeerUri) as [
    string,
    string,
    string,
  ];
  return isSameAddress(told, own) || isSameAddress(told, peer);
}

async function takePeaks(
  root: Nuvra,
  account: string,
  id: string,
  peaks: AudioPeaks | null,
  sender: string,
): Promise<void> {
  // Null is what parsePeaks makes of malformed levels; they are dropped without a trace.
  if (!peaks) return;
  const transfer = await root._loadTransfer(account, id);
  // One entry per file, the later replacing the earlier. The sender is kept with it, because
  // mayTell can only be asked once the transfer is known.
  if (!transfer) root._waitingPeaks.set(id, { peaks, sender });
  else if (mayTell(account, transfer, sender)) await root._changeTransfer(account, transfer, fieldsOf(peaks));
}
