/*
 * Opens encrypted files that lie on the device and records the outcome on their transfer. The
 * plain file is written beside the sealed one under a temporary name and moved into place, then
 * the transfer and its message are updated, and only then does the sealed file go. If opening
 * fails, the sealed file is kept for another try or, where an older opened copy exists, given up
 * in favour of that.
 */
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { beautyFileNameForBubble } from '../foundation/fileCaptions';
import { withoutAsc } from '../foundation/fileKinds';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import { isNoSpace, NOT_ENOUGH_SPACE } from '../foundation/noSpace';
import { phone } from '../platform/phone';
import { loadLocalCopy, peerOf, transferFolder } from './transferPaths';

/**
 * The least that is allowed when no size was announced: 1 MiB sealed may open to 8 MiB, 10 MiB
 * sealed to 15 MiB. An announced size of 10 MB allows 15 MB.
 */
const SMALL_BYTES = 8 * 1024 * 1024;

/** What its sender has announced, and half as much again: a small file must not unpack to one that fills the phone. */
const largestOpened = ({ filesize }: FileTransferMetadata, sealed: number): number =>
  filesize ? filesize * 1.5 : Math.max(sealed * 1.5, SMALL_BYTES);

export const decrypting = operations({
  /** A call for a file that is being opened waits for the same work. */
  decryptFile(transfer: FileTransferMetadata): Promise<void> {
    const id = transfer.transfer_id;
    const running = this.decryptRequests.get(id);
    if (running) return running;
    // The error is caught here, so the promise that callers share resolves after a failure too.
    // They must look at the transfer to learn how it went.
    const work = openFile(this, this.state.accountId, transfer)
      .catch((error: Error) => timestampedLog('[file]', id, 'was not opened:', error.message))
      .finally(() => {
        this.decryptRequests.delete(id);
        this.cancelDecryptRequests.delete(id);
        this._endTransferProgress(id);
      });
    // The cleanup above runs in a later microtask at the earliest, so it can't come before this
    // entry is made.
    this.decryptRequests.set(id, work);
    return work;
  },
});

/**
 * Marks the transfer as failed with a reason to show; files are left as they are.
 */
async function notOpened(root: Nuvra, account: string, transfer: FileTransferMetadata, error: string): Promise<void> {
  timestampedLog('[file]', transfer.transfer_id, 'stays sealed:', error);
  await root._changeTransfer(account, transfer, { failed: true, error });
}

async function removeTransferFolder(account: string, transfer: FileTransferMetadata): Promise<void> {
  const folder = transferFolder(account, transfer);
  if (folder) await phone.files.remove(folder);
}

async function openFile(root: Nuvra, account: string, transfer: FileTransferMetadata): Promise<void> {
  const key = root.state.keys?.private;
  // Without a private key the transfer stays as it was, not even marked as failed.
  if (!key) return;
  const sealed = await loadLocalCopy(account, transfer);
  if (!sealed) return notOpened(root, account, transfer, 'decryption failed');
  const path = withoutAsc(sealed.path);
  // If the copy found has no .asc ending it is already open: there is nothing to decrypt, but it
  // is still recorded below.
  if (path !== sealed.path) {
    root._showTransferProgress(transfer.transfer_id, 'decrypt');
    try {
      const most = largestOpened(transfer, sealed.size);
      await root._openWithOwnKeys(account, key, (one) => phone.pgp.decryptFile(sealed.path, `${path}.tmp`, one, most));
    } catch (error) {
      return staysSealed(root, account, transfer, sealed.path, error as Error);
    }
    // A cancellation takes effect only here, after decryption has ended, and removes the whole
    // folder of the transfer with the temporary file in it.
    if (root.cancelDecryptRequests.has(transfer.transfer_id)) return removeTransferFolder(account, transfer);
    // Until this move the final name never stands for a file that is only half written.
    await phone.files.move(`${path}.tmp`, path);
  }
  // Recorded before the sealed file is removed, so the transfer doesn't point to a file that is
  // gone.
  await noteOpened(root, account, transfer, path);
  await phone.files.remove(`${path}.asc`).catch(() => undefined);
  const { size } = await phone.files.stat(path);
  // The user may have signed out or changed accounts during the work; the sizes must not be booked
  // on another account.
  if (root._isSignedIn(account)) root.updateStorageForContact(peerOf(account, transfer), sealed.size, size);
}

async function noteOpened(root: Nuvra, account: string, transfer: FileTransferMetadata, path: string): Promise<void> {
  const { size: filesize } = await phone.files.stat(path); // until now that of the sealed copy
  // Also clears the failure of an earlier try.
  const changes = { local_url: path, filename: withoutAsc(transfer.filename), filesize, failed: false, error: null };
  const query = 'update messages set encrypted = 2 where account = ? and msg_id = ?';
  await Promise.all([
    root._changeTransfer(account, transfer, changes),
    root.ExecuteQuery(query, [account, transfer.transfer_id]),
  ]);
  const peer = peerOf(account, transfer);
  // Its sender hears that it was seen only now that it can be.
  if (root._isSignedIn(account) && root._isOpenChat(peer)) await root.confirmRead(peer, 'decryptMessage');
}

/** The sealed file stays for another try, unless the user has an older copy that was opened before. */
async function staysSealed(
  root: Nuvra,
  account: string,
  transfer: FileTransferMetadata,
  sealed: string,
  failure: Error,
): Promise<void> {
  const { code } = failure as Error & { code?: string };
  const reason = isNoSpace(failure) ? NOT_ENOUGH_SPACE : `failed: ${failure.message}`;
  // A wrong key is named first, whatever else the error says; then comes a full phone, then the
  // plain message.
  const error = code === 'wrong-key' ? 'Incorrect encryption key' : reason;
  const older = withoutAsc(sealed);
  // The older copy would lie under the name without .asc. If there is none, the transfer is marked
  // as failed.
  if (!(await phone.files.exists(older))) return notOpened(root, account, transfer, error);
  const caption = beautyFileNameForBubble(transfer, true);
  void root.renderSystemMessage(peerOf(account, transfer), `Download failed: ${caption} - ${error}`, 'incoming');
  // Points back to the older copy and sets no failure, as there is still a file to show; the user
  // learns of the error from the system message. The sealed file goes only after that.
  await root._changeTransfer(account, transfer, { local_url: older, filename: withoutAsc(transfer.filename) });
  await phone.files.remove(sealed);
}
