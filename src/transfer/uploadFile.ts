import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { Belongings } from '../foundation/belongings';
import { getErrorMessage } from '../foundation/fileCaptions';
import { isImage, withoutAsc } from '../foundation/fileKinds';
import { isFileEncryptable } from '../foundation/fileSizes';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import { ownFile } from '../foundation/ownFiles';
import { NOT_YET, type NotYet } from '../foundation/notYet';
import { isFinal } from '../nuvrartc';
import { phone } from '../platform/phone';
import { sealFile } from './sealFile';
import { canShrink, hidePlace, shrinkMedia } from './shrinkMedia';

const ROW_WITHIN_MS = 10_000;
/** A phone that loses its network needs a moment to notice. */
const TRY_AGAIN_AFTER_MS = 1000;
const TRY_AGAIN_AFTER_AT_MOST_MS = 60 * 60_000;
const MOST_TRIES = 2;
/** A picture that the server can't take for a minute no longer keeps back the next ones for the same person. */
const TRIES_BEFORE_OTHERS = 6;

const isTaken = (status: number): boolean => status >= 200 && status < 300;

/** One way of a file to the server. Between its steps it may have become pointless. */
interface Upload {
  account: string;
  /** The next one has uploads of its own, also for the same account. */
  session: Belongings;
  transfer: FileTransferMetadata;
  /** The staged copy. */
  file: string;
  over: AbortSignal;
}

/** Files leave from their own copy. The server announces them, so what has arrived once is never announced twice. */
export const uploading = operations({
  /** Never rejects; nobody waits for it. */
  async uploadFile(transfer: FileTransferMetadata, cancel = false): Promise<void> {
    const { accountId: account, fileTransferUrl } = this.state;
    const id = transfer.transfer_id;
    if (!fileTransferUrl) return;
    if (transfer.call_recording && !isSameAddress(transfer.receiver.uri, account)) {
      return timestampedLog('[file]', id, 'is a recording, and goes to nobody else');
    }
    if (this.cancelledUploads.has(id)) return;
    if (this.uploadRequests.has(id)) return cancel ? takeBack(this, transfer) : undefined;
    if (cancel || !this.canSend()) return;

    const request = new AbortController();
    this.uploadRequests.set(id, request);
    this.uploadedFiles.add(id);
    const upload = {
      account,
      session: this._session,
      transfer,
      file: ownFile(transfer.local_url) ?? '',
      over: request.signal,
    };
    try {
      await prepareAndSend(this, upload);
    } catch (error) {
      if (isWanted(this, upload)) await uploadFailed(this, upload, error as Error);
    } finally {
      if (upload.session.lasts) this.uploadRequests.delete(id);
      this._endTransferProgress(id);
    }
  },

  /** Nothing goes on for a message that the user has deleted. */
  _stopTransfers(id: string): void {
    if (this.decryptRequests.has(id)) this.cancelDecryptRequests.add(id);
    this.downloadRequests.get(id)?.abort();
    const upload = this.uploadRequests.get(id);
    if (!upload || upload.signal.aborted) return;
    this.cancelledUploads.add(id);
    upload.abort();
    this._endTransferProgress(id);
    void dropOnServer(this, id);
  },
});

async function prepareAndSend(root: Nuvra, upload: Upload): Promise<void> {
  const { filename, filetype, receiver } = upload.transfer;
  const preparing = prepare(root, upload);
  preparing.catch(() => undefined); // heard when its turn comes
  try {
    // The server dates a file when it is complete. So pictures for one person leave one after the other.
    const isOver =
      isImage(filename, filetype) &&
      (await root._pictureTurns.take(receiver.uri.toLowerCase(), () =>
        sendPatiently(root, upload, preparing, TRIES_BEFORE_OTHERS),
      ));
    if (!isOver) await sendPatiently(root, upload, preparing);
  } finally {
    const file = await preparing.catch(() => null);
    if (file !== null && file !== upload.file) await phone.files.remove(file).catch(() => undefined);
  }
}

/** False when it has to wait for the server. */
async function send(root: Nuvra, upload: Upload, file: string | null): Promise<boolean> {
  const { account, transfer } = upload;
  if (file === null || !isWanted(root, upload)) return true;
  // Everybody learns from its end whether the file is sealed.
  const url = `${withoutAsc(transfer.url ?? '')}${file === upload.file ? '' : '.asc'}`;
  await root._changeTransfer(account, transfer, { url });
  const status = await post(root, upload, file);
  if (status === null) return false;
  if (!isTaken(status)) throw Object.assign(new Error('Upload failed'), { errorCode: status });
  await fileWasSent(root, upload);
  return true;
}

/** False once the user has taken it back or left the account: the row then waits for the next sign-in. */
function isWanted(root: Nuvra, { account, over, session }: Upload): boolean {
  return !over.aborted && session.lasts && root._isSignedIn(account);
}

async function hasRow(root: Nuvra, { account, transfer, over }: Upload): Promise<boolean> {
  const query = 'select 1 from messages where account = ? and msg_id = ?';
  const isThere = async (): Promise<boolean> =>
    (await root.ExecuteQuery(query, [account, transfer.transfer_id])).rows.length > 0;
  return (await root._waitUntil(() => over.aborted || isThere(), ROW_WITHIN_MS)) && !over.aborted;
}

async function shrink(root: Nuvra, { account, file, transfer }: Upload): Promise<void> {
  if (!canShrink(transfer)) return void (await hidePlace(file, transfer));
  root._showTransferProgress(transfer.transfer_id, 'compress');
  try {
    const measures = await shrinkMedia(file, transfer);
    if (measures.filesize) await root._changeTransfer(account, transfer, measures);
  } catch (error) {
    timestampedLog('[file]', transfer.transfer_id, 'keeps its size:', (error as Error).message);
    await hidePlace(file, transfer);
  }
}

/** Null: it is too large to be sealed, or the receiver has no key. */
async function keysForFile(root: Nuvra, transfer: FileTransferMetadata): Promise<string | null | NotYet> {
  const { accountId, accountSetting } = root.state;
  const ownKey = root._ownPublicKey();
  const limit = accountSetting['device']?.['maxEncryptFileSize'];
  if (!isFileEncryptable(transfer, Number(limit)) || !ownKey) return null;
  if (isSameAddress(transfer.receiver.uri, accountId)) return ownKey;
  const peerKey = await root._publicKeyOf(transfer.receiver.uri);
  return typeof peerKey === 'string' ? `${ownKey}\n${peerKey}` : peerKey;
}

/** As long as the server doesn't say whether the receiver has a key, the file waits. */
async function keysOnceKnown(root: Nuvra, upload: Upload): Promise<string | null> {
  while (isWanted(root, upload)) {
    const keys = await keysForFile(root, upload.transfer);
    if (keys !== NOT_YET) return keys;
    await root._whenInTouch(upload.over);
  }
  return null;
}

async function seal(root: Nuvra, { file, transfer }: Upload, keys: string): Promise<string> {
  const id = transfer.transfer_id;
  try {
    return await sealFile(file, keys, (share) => root._showTransferProgress(id, 'encrypt', share));
  } catch (error) {
    timestampedLog('[file]', id, 'could not be sealed:', (error as Error).message);
    throw new Error('Cannot encrypt file', { cause: error });
  }
}

async function postOnce(root: Nuvra, { over, transfer }: Upload, file: string): Promise<number | null> {
  const token = root.state.account?.transferToken;
  if (!token) return null;
  const { filetype = 'application/octet-stream', transfer_id, url } = transfer;
  const headers = { 'Content-Type': filetype, Authorization: `Bearer ${token}` };
  root._showTransferProgress(transfer_id, 'upload');
  const request = phone.transfers.upload(url!, file, headers, (sent, total) =>
    root._showTransferProgress(transfer_id, 'upload', sent / total),
  );
  over.addEventListener('abort', request.cancel, { once: true });
  return (await request.done).status;
}

function takeBack(root: Nuvra, { receiver, transfer_id }: FileTransferMetadata): void {
  root._stopTransfers(transfer_id);
  void root.deleteMessage(transfer_id, receiver.uri, false);
}

/** The file may have arrived already, with only the answer still on its way. */
async function dropOnServer(root: Nuvra, id: string): Promise<void> {
  const { account, fileTransferUrl } = root.state;
  const headers = { Authorization: `Bearer ${account?.transferToken}` };
  try {
    await phone.http.request(`${fileTransferUrl}/cancel/${encodeURIComponent(id)}`, { method: 'POST', headers });
  } catch (error) {
    timestampedLog('[file]', id, 'may still be on the server:', (error as Error).message);
  }
}

/** Each time it waits longer: a whole file goes for every answer of "not now". False when it has still to be sent. */
async function sendPatiently(
  root: Nuvra,
  upload: Upload,
  preparing: Promise<string | null>,
  mostTries = Number.POSITIVE_INFINITY,
): Promise<boolean> {
  const file = await preparing;
  for (let tries = 1; !(await send(root, upload, file)) && isWanted(root, upload); tries += 1) {
    root._endTransferProgress(upload.transfer.transfer_id);
    await root._whenInTouch(upload.over, Math.min(TRY_AGAIN_AFTER_MS * 2 ** (tries - 1), TRY_AGAIN_AFTER_AT_MOST_MS));
    if (tries === mostTries) return false;
  }
  return true;
}

/** Answers what is to leave, small and sealed, or null when nothing is. */
async function prepare(root: Nuvra, upload: Upload): Promise<string | null> {
  const { account, transfer } = upload;
  // The server's copy of the message must find the row here, or the bubble would lose its file.
  if (!(await hasRow(root, upload)) || !(await root._canSendSealed()) || !isWanted(root, upload)) return null;
  if (transfer.failed || transfer.error) await root._changeTransfer(account, transfer, { failed: false, error: null });
  if (transfer.fullSize) await hidePlace(upload.file, transfer);
  else await shrink(root, upload);
  const keys = await keysOnceKnown(root, upload);
  if (!isWanted(root, upload)) return null;
  return keys ? seal(root, upload, keys) : upload.file;
}

/**
 * The server's answer, or null when the file has to wait. Without an answer it goes once more: the server knows its id.
 * A network that went away for a moment is no failure, however often that happens.
 */
async function post(root: Nuvra, upload: Upload, file: string): Promise<number | null> {
  for (let failures = 0; ; ) {
    const { account } = root.state;
    try {
      const status = await postOnce(root, upload, file);
      return status !== null && (isTaken(status) || isFinal(status)) ? status : null;
    } catch (error) {
      if (!isWanted(root, upload)) return null;
      await root._sleep(TRY_AGAIN_AFTER_MS);
      if (!isWanted(root, upload) || !root.canSend()) return null;
      if (root.state.account === account) failures += 1; // it is another object each time the phone has found its server
      if (failures === MOST_TRIES) throw error;
    }
  }
}

async function fileWasSent(root: Nuvra, { account, transfer }: Upload): Promise<void> {
  const id = transfer.transfer_id;
  try {
    await root.ExecuteQuery('update messages set pending = 0, sent = 1 where account = ? and msg_id = ?', [
      account,
      id,
    ]);
  } catch (error) {
    // It goes once more after the next sign-in, and the server drops the second copy.
    timestampedLog('[file]', id, 'was sent, but not marked:', (error as Error).message);
  }
  if (root._isSignedIn(account)) await root.updateRenderMessageState(id, 'delivered');
}

async function uploadFailed(
  root: Nuvra,
  { account, transfer }: Upload,
  failure: Error & { errorCode?: number },
): Promise<void> {
  const { message, errorCode } = failure;
  timestampedLog('[file]', transfer.transfer_id, 'was not sent:', message, errorCode ?? '');
  if (!root.canSend()) return; // it waits, and leaves with the next sweep
  await root._changeTransfer(account, transfer, { error: getErrorMessage({ error: message, errorCode }) });
  if (root._isSignedIn(account)) await root.fileTransferStateChanged(transfer, 'failed');
}
