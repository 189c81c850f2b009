import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { ADDRESSBOOK_UPDATE, DATA_EXPORT, isControlType } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import type { JournalEntry, Message, MessageState } from '../nuvrartc/types';
import { type NewMessageRow, rowTimes } from './messageRows';
import { messageStateColumns } from './messageStateRules';
import { type OwnCopy, readOldLocation, readOwnCopy } from './ownCopies';
import type { Outcome } from './storeIncoming';

/** News for the other devices at the moment, and none later. */
const neverStored = new Set([DATA_EXPORT, ADDRESSBOOK_UPDATE]);

type StateColumns = { pending: 0 | 1; sent?: 1; received?: 0 | 1 };
const columnsOf = (state: MessageState | null): StateColumns | null => {
  if (state === 'pending') return { pending: 1 };
  return state && messageStateColumns(state);
};

/** Rows for what the user has sent from other devices, over both roads. */
export const storingOwnCopies = operations({
  /** `encrypted`: the body is sealed, and there is no key for it yet. */
  async saveOutgoingMessageSql(
    message: Message | JournalEntry,
    body: string | null = null,
    encrypted = false,
  ): Promise<Outcome> {
    const { contentType, id } = message;
    if (isControlType(contentType) || neverStored.has(contentType)) return 'refused';
    const copy = readOwnCopy(message, body, this.state.accountId);
    if (copy) return this._storeOwnCopy(copy, body === null ? Number(encrypted) : 2);
    timestampedLog('[message]', id, 'sent from another device can not be read:', contentType);
    return 'refused';
  },

  async _storeOwnCopy(copy: OwnCopy, encrypted: number): Promise<Outcome> {
    const { content, file, message, record } = copy;
    if (file && this.cancelledUploads.has(message.id)) {
      // The user has taken it back just when it had arrived.
      void this.deleteMessage(message.id, message.receiver);
      return 'refused';
    }
    const state = columnsOf(message.state);
    if (!state) {
      timestampedLog('[message]', message.id, 'sent from another device is in no state:', message.state);
      return 'refused';
    }
    const location = record?.action === 'location' ? readOldLocation(record) : null;
    if (record?.action === 'autoanswer' || (record?.action === 'location' && !location)) return 'refused';
    if (location?.movesRow) return moveOldLocation(this, copy);
    const row = { ...this._ownCopyRow(copy, encrypted, location?.action), ...state };
    const outcome = await this._insertMessageRow(row);
    if (outcome === 'stored' && file) {
      this.updateFileTransferBubble(file);
      this.autoDownloadFile(file);
      void this._applyPendingPeaks(file.transfer_id);
    } else if (outcome === 'known' && file) {
      const { pending, received = null, sent = null } = state;
      await this.updateFileTransferMessageSql(message.id, content, pending, sent, received, message.state);
    }
    return outcome;
  },

  _ownCopyRow(
    { content, direction, file, message, record }: OwnCopy,
    encrypted: number,
    action?: string,
  ): NewMessageRow {
    const { contentType, id, receiver, sender, timestamp } = message;
    const metadata = file ? content : '';
    const relatedAction = (action ?? record?.action) || null;
    return {
      account: this.state.accountId,
      msg_id: id,
      ...rowTimes(timestamp),
      encrypted,
      content,
      content_encrypted: encrypted === 2 ? message.content : null,
      content_type: contentType,
      metadata,
      from_uri: sender.uri,
      to_uri: receiver,
      direction,
      related_action: relatedAction ?? this._gapsIn(id),
      related_msg_id: record?.messageId ?? null,
      category: this._classifyMessageCategory(contentType, metadata, relatedAction, content),
      has_link: this._hasLinkInText(contentType, content),
    };
  },
});

async function moveOldLocation(root: Nuvra, { content, message, record }: OwnCopy): Promise<Outcome> {
  try {
    await root._changeMessageRow(record?.messageId ?? '', { content, ...rowTimes(message.timestamp) });
    return 'stored';
  } catch (error) {
    timestampedLog('[location] was not moved:', (error as Error).message);
    return 'failed';
  }
}
