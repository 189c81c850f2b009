import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { inOneLine } from '../foundation/givenName';
import { fileViewUrl, ownFile } from '../foundation/ownFiles';
import { pathSegment } from '../foundation/pathSegment';
import { phone } from '../platform/phone';

/** No disk takes much longer ones, and no screen shows them. */
const LONGEST_NAME = 120;

/** One level of a path, also when a name brings its folders along. */
export function safeFileName(name: string, transferId: string): string {
  const plain = inOneLine(name.split(/[/\\]/).at(-1)!).replace(/^\.+/, '') || `file-${transferId}`;
  if (plain.length <= LONGEST_NAME) return plain;
  const ending = /(?:\.\w{1,8}){1,2}$/.exec(plain.slice(-20))?.[0] ?? '';
  return plain.slice(0, LONGEST_NAME - ending.length) + ending;
}

/** Files on their way out have a copy of their own: what was picked may be gone when the network is back. */
export const stagedFiles = operations({
  /**
   * For its sender, whoever is signed in by now. `store` comes first: should the app end before the copy is there, the
   * message says where the file was picked. False when there is nothing to send, or no way.
   */
  async _stageFile(address: string, message: ChatMessage, store?: () => Promise<void>): Promise<boolean> {
    const file = message.metadata as FileTransferMetadata;
    const { fileTransferUrl } = this.state;
    const author = file.sender.uri;
    if (!fileTransferUrl || !file.path || (file.call_recording && file.receiver.uri !== author)) return false;
    file.filename = safeFileName(file.filename ?? '', file.transfer_id);
    const way = [file.receiver.uri, file.transfer_id, file.filename].map(pathSegment);
    const copy = [phone.files.documents, pathSegment(author), ...way].join('/');
    for (const view of ['image', 'audio', 'video'] as const) if (message[view]) message[view] = fileViewUrl(copy);
    file.local_url = copy;
    const onServer = [author, this._wireUri(file.receiver.uri), file.transfer_id, file.filename];
    file.url = [fileTransferUrl, ...onServer.map(encodeURIComponent)].join('/');
    await this._stagingTurns.take(copy, async () => {
      await store?.();
      try {
        await takePicked(file, copy);
      } catch (error) {
        void this.deleteMessage(file.transfer_id, address, false);
        const isGone = (error as Error).message.includes('No such file');
        throw isGone ? new Error('Original file not available anymore') : error;
      }
    });
    return true;
  },

  /** The app may have ended right after "Send". */
  async _finishStaging(file: FileTransferMetadata): Promise<void> {
    const copy = ownFile(file.local_url);
    const { exists } = phone.files;
    if (!copy || !file.path) return;
    await this._stagingTurns.take(copy, async () => {
      if (!(await exists(copy)) && (await exists(file.path!))) await takePicked(file, copy);
    });
  },
});

async function takePicked({ isSpare, path = '' }: FileTransferMetadata, copy: string): Promise<void> {
  if (path.replace(/^file:\/\//, '') === copy) return;
  await phone.files.makeFolder(copy.slice(0, copy.lastIndexOf('/')));
  await (isSpare ? phone.files.move(path, copy) : phone.files.copy(path, copy));
}
