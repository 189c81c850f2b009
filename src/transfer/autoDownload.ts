/*
 * Fetches a file without being asked, if the rules allow it. A copy that is already on the device
 * is used straight away; otherwise the rules are asked, then the keys are awaited for an encrypted
 * file, then the rules are asked again. Failures end in the log and never reach the caller.
 */
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import { type AutoDownloadOptions, mayLoadByItself } from './autoDownloadRules';
import { EXPIRED } from './downloadFile';
import { isEncryptedTransfer, loadLocalCopy, peerOf } from './transferPaths';

export const autoDownloading = operations({
  autoDownloadFile(transfer: FileTransferMetadata, options: AutoDownloadOptions = {}): void {
    const id = transfer.transfer_id;
    // A file that was uploaded from here or is already being fetched needs nothing.
    if (this.uploadedFiles.has(id) || this.downloadRequests.has(id)) return;
    loadByItself(this, transfer, options).catch((error: Error) =>
      timestampedLog('[file]', id, 'did not load by itself:', error.message),
    );
  },
});

/**
 * Reads the state anew on each call, so two calls around a wait can differ.
 */
function mayLoadNow(
  root: Nuvra,
  transfer: FileTransferMetadata,
  peer: string,
  options: AutoDownloadOptions,
): boolean | 'expired' {
  const { accountSetting, connectivity, fileTransferUrl, syncConversations } = root.state;
  const circumstances = {
    connectivity,
    fileTransferUrl,
    deviceSettings: accountSetting['device'],
    isSyncing: syncConversations,
    isOpenChat: root._isOpenChat(peer),
    now: Date.now(),
  };
  return mayLoadByItself(transfer, circumstances, options);
}

async function loadByItself(root: Nuvra, transfer: FileTransferMetadata, options: AutoDownloadOptions): Promise<void> {
  const { accountId: account } = root.state;
  // Held from the start, so that the checks after each wait ask about this session and not about a
  // later one.
  const session = root._session;
  const copy = await loadLocalCopy(account, transfer);
  if (copy) return root._useLocalCopy(account, transfer, copy);
  const peer = peerOf(account, transfer);
  // A first look that spares the wait for the keys. "expired" is truthy and goes on to the second
  // look, which acts on it.
  if (!session.lasts || !mayLoadNow(root, transfer, peer, options)) return;
  // At the start nobody knows yet whether there is a key to open it with.
  const isOpenable = !isEncryptedTransfer(transfer) || !!(await root._keysOnceKnown())?.private;
  if (!isOpenable || !session.lasts) return;
  // While the keys were awaited the chat may have been closed or the network changed.
  const mayLoad = mayLoadNow(root, transfer, peer, options);
  if (mayLoad === 'expired') await root._changeTransfer(account, transfer, EXPIRED);
  else if (mayLoad) await root.downloadFile(transfer);
}
