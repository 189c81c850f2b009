import { isSupportLog, mayBeSupportLog } from '../../diagnostics/supportLogs';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import { isAudio, withoutAsc } from '../../foundation/fileKinds';
import { ownFile } from '../../foundation/ownFiles';
import { phone } from '../../platform/phone';
import { chatOperations } from './chatOperations';

/** A tap does what is most likely meant: it fetches, opens or sends a file, and shows the menu of anything else. */
export const messageTaps = chatOperations({
  onMessagePress(message: ChatMessage): void {
    const { filename, preview, trace } = message.metadata;
    if (preview) return;
    this.closeEmojiPicker();
    if ((trace as { callid?: string } | undefined)?.callid)
      void this.props.openCallTrace?.(trace as Record<string, unknown>);
    else if (message.video) this.openVideoModal(message.video);
    else if (message.audio) this.toggleAudioPlayback(message);
    else if (!filename || message.image) this.onLongMessagePress(message);
    else void this._pressFile(message);
  },

  async _pressFile(message: ChatMessage): Promise<void> {
    const { local_url, path, url } = message.metadata;
    const file = message.metadata as FileTransferMetadata;
    const copy = ownFile(local_url);
    if (copy && (await phone.files.exists(copy)))
      return copy.endsWith('.asc') ? this.props.decryptFunc(file) : this.openFile(message);
    if (local_url && path) return; // the user's own, gone from here: the server has it for the other side
    if (path && !url) await this.uploadFile(message);
    else await this.props.downloadFile(file, true);
  },

  /** With whatever on the phone can show it. */
  async openFile(message: ChatMessage, isLog = mayBeSupportLog(message.metadata.filename)): Promise<void> {
    const { metadata } = message;
    const { openLogAttachment, postSystemNotification } = this.props;
    const copy = ownFile(metadata.local_url);
    if (!copy) return;
    if (isAudio(metadata.filename, metadata.filetype)) return this.startAudioPlayer(message);
    try {
      if (isLog && openLogAttachment) await openLogAttachment(withoutAsc(copy), metadata.sender?.uri ?? '');
      else await phone.sharing.view(copy, { showOpenWithDialog: true });
    } catch (error) {
      postSystemNotification((error as Error).message);
    }
  },

  _openFromMenu(message: ChatMessage): void {
    void this.openFile(message, isSupportLog(message.metadata.filename));
  },
});
