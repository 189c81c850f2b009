import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { FILE } from '../foundation/contentTypes';
import { beautyFileNameForBubble, getErrorMessage } from '../foundation/fileCaptions';
import { isAudio } from '../foundation/fileKinds';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import { isNoSpace, NOT_ENOUGH_SPACE } from '../foundation/noSpace';
import type { DownloadTask } from '../platform/http';
import { phone } from '../platform/phone';
import { type FetchError, fetchWhenOnline, isGone } from './fetchFile';
import {
  isEncryptedTransfer,
  type LocalCopy,
  loadLocalCopy,
  peerOf,
  receivedName,
  transferFolder,
} from './transferPaths';

/** One way of a file from the server to this phone. */
interface Download {
  account: string;
  transfer: FileTransferMetadata;
  over: AbortSignal;
  /** It stays until the new one is whole. */
  older: LocalCopy | null;
}

const TRY_AGAIN_AFTER_MS = 1000;
const SEAL_BYTES = 64 * 1024;

/** Sealed copies are larger than what was sealed. */
const largestDownload = ({ filesize }: FileTransferMetadata): number =>
  filesize ? filesize * 1.5 + SEAL_BYTES : Number.POSITIVE_INFINITY;

/** The server has it no more. */
export const EXPIRED: Partial<FileTransferMetadata> = { failed: true, error: 'File has expired' };

export const downloading = operations({
  async downloadFile(transfer: FileTransferMetadata, byUser = false, cancel = false): Promise<void> {
    const { accountId: account } = this.state;
    const id = transfer.transfer_id;
    const running = this.downloadRequests.get(id);
    if (cancel) return running && pauseDownload(this, account, transfer, running);
    if (!transfer.url) return;
    if (running) return console.log('Download already in progress for', id, '- ignoring tap');
    await whileDownloading(this, transfer, async (over) => {
      if (isEncryptedTransfer(transfer) && !(await this._keysOnceKnown())?.private) return;
      const older = await loadLocalCopy(account, transfer);
      if (older && !byUser) return this._useLocalCopy(account, transfer, older);
      if ((transfer.filesize ?? 0) > (await phone.files.freeSpace())) {
        this.postSystemNotification(NOT_ENOUGH_SPACE);
        return this._changeTransfer(account, transfer, { error: NOT_ENOUGH_SPACE });
      }
      if (byUser) await noteDownloadByUser(this, account, transfer);
      await runDownload(this, { account, transfer, over, older });
    });
  },

  /** A crash came between the end of its download and the note about it. */
  async _useLocalCopy(account: string, transfer: FileTransferMetadata, { path }: LocalCopy): Promise<void> {
    if (transfer.local_url !== path) await this._changeTransfer(account, transfer, { local_url: path });
  },

  /** A phone that loses its server needs a moment to notice. */
  async _whenInTouch(over: AbortSignal, afterMs = TRY_AGAIN_AFTER_MS): Promise<void> {
    const session = this._session;
    const { account } = this.state;
    const due = Date.now() + afterMs;
    // It is another object each time the phone has found its server: then nothing is left to wait for.
    const isDue = (): boolean => Date.now() >= due || this.state.account !== account;
    const isInTouch = (): boolean => isDue() && this.state.registrationState === 'registered';
    await this._waitUntil(() => over.aborted || !session.lasts || isInTouch());
  },

  resumeTransfers(): void {
    for (const { metadata } of this.state.contactMessages) {
      if (metadata.paused) void this.downloadFile(metadata as FileTransferMetadata, true);
    }
  },

  /** Downloads that went on while the app was closed are brought to their end. Another account's wait until it is back. */
  async getDownloadTasks(): Promise<void> {
    const { accountId: account } = this.state;
    if (!account) return;
    try {
      for (const task of await phone.transfers.existing()) await takeUpDownload(this, account, task);
    } catch (error) {
      timestampedLog('[file] earlier downloads can not be taken up:', (error as Error).message);
    }
  },
});

/** Whether the menu offers to resume them. */
function notePausedTransfers(root: Nuvra): void {
  root.setState(({ contactMessages, contentTypes }) => ({
    contentTypes: { ...contentTypes, paused: contactMessages.some(({ metadata }) => metadata.paused) },
  }));
}

async function finishDownload(root: Nuvra, account: string, transfer: FileTransferMetadata): Promise<void> {
  await whileDownloading(root, transfer, async (over) =>
    runDownload(root, { account, transfer, over, older: await loadLocalCopy(account, transfer) }),
  );
}

/** What has come sealed is opened afterwards: then there is nothing left to pause. */
async function whileDownloading(
  root: Nuvra,
  transfer: FileTransferMetadata,
  work: (over: AbortSignal) => Promise<void>,
): Promise<void> {
  const id = transfer.transfer_id;
  const request = new AbortController();
  root.downloadRequests.set(id, request);
  try {
    await work(request.signal);
  } catch (error) {
    timestampedLog('[file]', id, 'was not fetched:', (error as Error).message);
  } finally {
    root.downloadRequests.delete(id);
    if (!root.decryptRequests.has(id)) root._endTransferProgress(id);
  }
  if (transfer.local_url?.endsWith('.asc') && !transfer.error) await root.decryptFile(transfer);
}

async function pauseDownload(
  root: Nuvra,
  account: string,
  transfer: FileTransferMetadata,
  running: AbortController,
): Promise<void> {
  running.abort(new Error('The user has paused it'));
  root._endTransferProgress(transfer.transfer_id);
  await root._changeTransfer(account, transfer, { paused: true, error: null });
  notePausedTransfers(root);
}

async function noteDownloadByUser(root: Nuvra, account: string, transfer: FileTransferMetadata): Promise<void> {
  const { filename, filetype, sender, timestamp = new Date(), transfer_id: id } = transfer;
  // A voice message was seen once it plays.
  if (!isSameAddress(sender.uri, account) && !isAudio(filename, filetype)) {
    const receipt = { id, sender, timestamp, contentType: FILE, metadata: transfer };
    void root.sendDispositionNotification(receipt, 'displayed', true);
  }
  await root._changeTransfer(account, transfer, { failed: false, error: null, paused: false, purged: false });
  notePausedTransfers(root);
}

async function runDownload(root: Nuvra, download: Download): Promise<void> {
  const { account, older, over, transfer } = download;
  const id = transfer.transfer_id;
  const folder = transferFolder(account, transfer);
  if (!folder) throw new Error('Its names can not be folders');
  const filename = receivedName(transfer);
  const path = `${folder}/${filename}`;
  const progress = (share: number): void => root._showTransferProgress(id, 'download', share);
  progress(0);
  try {
    const mostBytes = largestDownload(transfer);
    const online = (): Promise<void> => root._whenInTouch(over);
    const watch = { over, mostBytes, progress, online, account: () => root.state.account };
    await fetchWhenOnline(id, transfer.url!, `${path}.tmp`, watch);
    await phone.files.move(`${path}.tmp`, path);
  } catch (error) {
    return over.aborted ? undefined : downloadFailed(root, download, error as FetchError);
  }
  const { size } = await phone.files.stat(path);
  if (root._isSignedIn(account)) root.updateStorageForContact(peerOf(account, transfer), older?.size ?? 0, size);
  await root._changeTransfer(account, transfer, { local_url: path, filename, error: null });
}

async function downloadFailed(root: Nuvra, { account, older, transfer }: Download, failure: FetchError): Promise<void> {
  if (!root._isSignedIn(account)) return; // it loads when the account is back
  const peer = peerOf(account, transfer);
  if (isGone(failure) && !older) return root._changeTransfer(account, transfer, EXPIRED);
  const hasNoRoom = isNoSpace(failure);
  const error = hasNoRoom
    ? NOT_ENOUGH_SPACE
    : getErrorMessage({ error: failure.message, errorCode: failure.errorCode });
  const caption = beautyFileNameForBubble(transfer, true);
  void root.renderSystemMessage(peer, `Download failed: ${caption} - ${error}`, 'incoming');
  // What only lacks space comes by itself when the chat is opened after the next start.
  if (!older) await root._changeTransfer(account, transfer, { failed: !hasNoRoom, error });
}

async function takeUpDownload(root: Nuvra, account: string, task: DownloadTask): Promise<void> {
  if (root.downloadRequests.has(task.id)) return;
  const { rows } = await root.ExecuteQuery('select 1 from messages where msg_id = ?', [task.id]);
  const transfer = await root._loadTransfer(account, task.id);
  if (rows.length === 0) task.stop();
  else if (transfer && root._isSignedIn(account)) void finishDownload(root, account, transfer);
}
