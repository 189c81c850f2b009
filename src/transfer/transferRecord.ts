import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { hasFile, parseChatMetadata } from '../foundation/chatMetadata';
import { FILE } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import { fileBubble } from '../foundation/messageConverters';
import { isFailure, messageStateLaterStates } from '../messaging/messageStateRules';
import type { MessageState } from '../nuvrartc/types';
import { progressRecord, type TransferProgress } from './state';
import { isEncryptedTransfer } from './transferPaths';

/** Null takes a field away. */
export type TransferChanges = Partial<FileTransferMetadata>;

/** The record of a transfer: in the hands of whoever works on it, in the open chat, and in its row. */
export const transferRecords = operations({
  /**
   * Everywhere at once. Only what has changed is stored: others change the same record meanwhile. An account that was left
   * in the middle keeps its rows in order, but nothing of it is shown. Never fails: what is not stored is found again
   * on the disk, or asked of the server.
   */
  async _changeTransfer(account: string, transfer: FileTransferMetadata, changes: TransferChanges): Promise<void> {
    Object.assign(transfer, changes);
    if (this._isSignedIn(account)) this.updateFileTransferBubble(transfer);
    try {
      await this.saveTransfer(account, transfer.transfer_id, changes);
    } catch (error) {
      console.log('updateFileTransferMetadata SQL error:', (error as Error).message);
    }
  },

  async saveTransfer(account: string, id: string, changes: TransferChanges): Promise<void> {
    await this.ExecuteQuery(
      'update messages set metadata = json_patch(metadata, ?) where account = ? and msg_id = ? and json_valid(metadata)',
      [JSON.stringify(changes), account, id],
    );
  },

  /** As the open chat has it, else as it is stored. */
  async _loadTransfer(account: string, id: string): Promise<FileTransferMetadata | null> {
    const shown = this._isSignedIn(account) ? shownTransfer(this, id) : null;
    if (shown) return shown.metadata as FileTransferMetadata;
    const [row] = rowsOf(
      await this.ExecuteQuery(
        `select metadata from messages where account = ? and msg_id = ? and content_type = '${FILE}'`,
        [account, id],
      ),
    );
    const record = parseChatMetadata(row && String(row['metadata']));
    return record && hasFile(record) ? (record as FileTransferMetadata) : null;
  },

  /** The screens tell what they have found out about a picture or a video. */
  async updateFileTransferMetadata(transfer: FileTransferMetadata, key: string, value: unknown): Promise<void> {
    const changes = mediaChanges(key, value);
    if (changes) await this._changeTransfer(this.state.accountId, transfer, changes);
  },

  updateFileTransferBubble(transfer: FileTransferMetadata): void {
    const shown = shownTransfer(this, transfer.transfer_id);
    if (!shown || !hasFile(shown.metadata)) return;
    const news = transfer.call_recording_party ? asSeenHere(transfer) : transfer;
    const record = Object.assign(shown.metadata, news);
    const { consumed, error, failed = shown.failed, local_url, playing, position } = record;
    const bubble = { ...shown, ...fileBubble(record), failed: !!failed || !!error };
    if (consumed !== undefined) bubble.consumed = consumed;
    if (playing !== undefined) bubble.playing = playing;
    if (position !== undefined) bubble.position = position;
    this._patchContactMessage(shown._id, this._overlayMessage(bubble, this.state.messagesMetadata));
    if (local_url?.endsWith('.asc') && !error) void this.decryptFile(record as FileTransferMetadata);
  },

  /** What the server has made of a file that the user sent, here or from another device. */
  async updateFileTransferMessageSql(
    id: string,
    metadata: string,
    pending: number | null,
    sent: number | null,
    received: number | null,
    state: MessageState | null,
  ): Promise<void> {
    const { accountId: account } = this.state;
    const session = this._session;
    const copy = parseChatMetadata(metadata);
    if (!copy) return;
    const { filesize, filetype, hash, until, url } = copy;
    const columns = Object.entries({ pending, sent, received, state }).filter(([, value]) => value !== null);
    try {
      const transfer = await this._loadTransfer(account, id);
      if (!transfer) return;
      // The server knows only how large the sealed copy is.
      const size = isEncryptedTransfer(copy) && transfer.filesize ? undefined : filesize;
      const news = { filesize: size, filetype, hash, until, url };
      const known = Object.entries(news).filter(([, value]) => value !== undefined);
      await this._changeTransfer(account, transfer, Object.fromEntries(known));
      if (!session.lasts) return;
      if (state) {
        await this._changeMessageRow(id, Object.fromEntries(columns), messageStateLaterStates(state));
        await this.updateRenderMessageState(id, state);
      }
      this.autoDownloadFile(transfer);
    } catch (error) {
      timestampedLog('[file]', id, 'was not brought up to date:', (error as Error).message);
    }
  },

  /** For a file that the user sends from here: what fails on the way in says nothing about the message. */
  async fileTransferStateChanged(transfer: FileTransferMetadata, state: MessageState): Promise<void> {
    const { accountId: account } = this.state;
    const outcome = await this.updateMessageState(transfer.transfer_id, state, 'file transfer');
    if (outcome !== 'stale' && isFailure(state)) await this._changeTransfer(account, transfer, { failed: true });
  },

  _showTransferProgress(id: string, stage: TransferProgress['stage'], share = 0): void {
    const progress = Math.floor(share * 100) || 0; // an empty file has no share
    this.setState(({ transferProgress }) => {
      const shown = transferProgress[id];
      if (shown?.stage === stage && shown.progress === progress) return null;
      return { transferProgress: progressRecord({ ...transferProgress, [id]: { stage, progress } }) };
    });
  },

  _endTransferProgress(id: string): void {
    this.setState(({ transferProgress }) => {
      if (!Object.hasOwn(transferProgress, id)) return null;
      const { [id]: _, ...others } = transferProgress;
      return { transferProgress: progressRecord(others) };
    });
  },
});

function shownTransfer(root: Nuvra, id: string): ChatMessage | null {
  const shown = root._shownMessage(id);
  return shown && hasFile(shown.metadata) ? shown : null;
}

/** The copy of a recording goes to the user's own devices, while its bubble stands with whom it was made. */
const asSeenHere = ({
  call_recording_party: _party,
  direction: _direction,
  receiver: _receiver,
  sender: _sender,
  ...news
}: FileTransferMetadata): TransferChanges => news;

function mediaChanges(key: string, value: unknown): TransferChanges | null {
  if (key === 'thumbnail' && typeof value === 'string') return { thumbnail: value };
  if (key === 'duration' && typeof value === 'number') return { duration: value };
  if (key !== 'dimensions') return null;
  const { width, height } = (value ?? {}) as { width?: number; height?: number };
  return width && height && width > 0 && height > 0 ? { width, height } : null;
}
