import { operations } from '../core/operations';
import { hasFile, parseChatMetadata } from '../foundation/chatMetadata';
import { FILE } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import { fileOfMessage } from '../foundation/ownFiles';
import type { Row, Value } from '../platform/database';
import { phone } from '../platform/phone';
import { getFolderSize } from './folderSizes';
import { accountFolder, peerOf, transferFolder } from './transferPaths';

export interface TransferRow {
  transfer: FileTransferMetadata;
  row: Row;
}

/** The files of messages, as they lie on the disk. */
export const storedTransfers = operations({
  /** `where` comes from the code, and what it compares with as values. None when the database refuses. */
  async _loadTransferRows(account: string, where = 'true', values: Value[] = []): Promise<TransferRow[]> {
    const rows = await this.ExecuteQuery(
      `select msg_id, metadata, direction, pending, received, timestamp, unix_timestamp from messages
       where account = ? and content_type = '${FILE}' and ifnull(deleted, 0) = 0 and (${where})`,
      [account, ...values],
    ).then(rowsOf, (error: Error) => {
      timestampedLog('[file] transfers can not be read:', error.message);
      return [];
    });
    return rows.flatMap((row) => {
      const transfer = parseChatMetadata(String(row['metadata']));
      const isWhole = transfer?.sender && transfer.receiver && transfer.transfer_id && hasFile(transfer);
      return isWhole ? [{ row, transfer: transfer as FileTransferMetadata }] : [];
    });
  },

  /** Its folder, and a copy that lies elsewhere among the account's files: recordings do. Answers the bytes. */
  async _removeTransferFiles(account: string, transfer: FileTransferMetadata): Promise<number> {
    const folder = transferFolder(account, transfer);
    const copy = fileOfMessage(transfer.transfer_id, transfer.local_url);
    const isApart = copy?.startsWith(`${accountFolder(account)}/`) && !(folder && copy.startsWith(`${folder}/`));
    let bytes = 0;
    for (const path of [folder, isApart ? copy : null]) {
      if (!path || !(await phone.files.exists(path))) continue;
      bytes += (await phone.files.stat(path)).size + (await getFolderSize(path));
      await phone.files.remove(path);
    }
    if (this._isSignedIn(account)) this.updateStorageForContact(peerOf(account, transfer), bytes, 0);
    return bytes;
  },
});
