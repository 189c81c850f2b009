import type { Contact } from '../contacts/contact';
import { exchangedWith } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { FILE } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { formatBytes } from '../foundation/fileSizes';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import { fileTransferOf } from '../messaging/bulkDeleteCodec';
import { canonicalPeerUri } from '../messaging/peerAddresses';
import type { Row } from '../platform/database';
import { EXPIRED } from './downloadFile';
import { getRemotePartySizes, type RemotePartySize } from './folderSizes';
import { type TransferFilter, within } from './transferFilter';
import { loadLocalCopy } from './transferPaths';

const OUT_OF_DATE = `case when json_valid(metadata) then json_extract(metadata, '$.until') end < ?`;

export const storageUsage = operations({
  /** What each contact's files take, or those of one. */
  async getStorageUsage(address?: string): Promise<void> {
    const { accountId: account } = this.state;
    if (!account) return;
    await markExpiredTransfers(this, account);
    const usage = await getRemotePartySizes(account);
    const bytes = bytesByContact(this, usage);
    const asked = address && new Set(this.lookupContacts(address).map(({ id }) => id));
    const measured = (contact: Contact): Contact =>
      asked && !asked.has(contact.id) ? contact : withStorage(contact, bytes.get(contact.id) ?? null);
    this.setState(({ allContacts }) => {
      const contacts = allContacts.map(measured);
      const isChanged = contacts.some((contact, index) => contact !== allContacts[index]);
      return { storageUsage: usage, allContacts: isChanged ? contacts : allContacts };
    });
  },

  /** Contacts that load in bursts are measured once. */
  _scheduleStorageRecompute(delayMs = 3000): void {
    this._cancelStorageRecompute?.();
    this._cancelStorageRecompute = this.owned.after(delayMs, () => void this.getStorageUsage());
  },

  updateStorageForContact(address: string, removedBytes = 0, addedBytes = 0): void {
    if (removedBytes === addedBytes) return;
    const changed = (bytes: number): number => Math.max(0, bytes - removedBytes + addedBytes);
    const ids = new Set(this.lookupContacts(address).map(({ id }) => id));
    this.setState(({ allContacts, storageUsage: usage }) => ({
      allContacts: allContacts.map((one) => (ids.has(one.id) ? withStorage(one, changed(one.storage)) : one)),
      storageUsage: usage.map((row) => {
        if (row.remote_party !== address && row.remote_party !== 'all') return row;
        const size = changed(row.size);
        return { ...row, size, prettySize: formatBytes(size) };
      }),
    }));
  },

  deleteFilesForMessage(id: string, address: string): void {
    void this._deleteFilesOf([id], address);
  },

  /** Never rejects. It reads the rows before whoever asks can delete them, so nobody has to wait. */
  async _deleteFilesOf(ids: string[], address: string): Promise<void> {
    const { accountId: account } = this.state;
    const theirs = this._standsWith(address);
    for (const id of ids) this._stopTransfers(id);
    const failed = (error: Error): void => timestampedLog('[file] not removed:', error.message);
    await this.ExecuteQuery(
      `select msg_id, content_type, metadata from messages
       where account = ? and msg_id in (select value from json_each(?)) and content_type = '${FILE}' and ${theirs.text}`,
      [account, JSON.stringify(ids), ...theirs.values],
    ).then(async (result) => {
      for (const row of rowsOf(result)) {
        const transfer = fileTransferOf(row);
        const named = transfer && { ...transfer, transfer_id: String(row['msg_id']) };
        if (named) await this._removeTransferFiles(account, named).catch(failed);
      }
    }, failed);
  },

  /** What a dialog offers to delete. */
  async getTransferedFiles(address: string, filter: TransferFilter): Promise<void> {
    const { accountId: account } = this.state;
    const exchanged = exchangedWith(account, [canonicalPeerUri(address)]);
    const rows = (await this._loadTransferRows(account, exchanged.text, exchanged.values)).filter(({ row }) =>
      within(row, filter),
    );
    this.setState({
      transferedFiles: { [address]: rows.map(({ row }) => idOf(row)) },
      transferedFilesSizes: { [address]: rows.reduce((sum, { transfer }) => sum + sizeOf(transfer), 0) },
    });
  },
});

/** Contacts have several addresses, and each has a folder. */
function bytesByContact(root: Nuvra, [_total, ...usage]: RemotePartySize[]): Map<string, number> {
  const bytes = new Map<string, number>();
  for (const { remote_party, size } of usage) {
    if (size === 0) continue; // an empty folder is left when the last file goes
    for (const { id } of root.lookupContacts(remote_party)) bytes.set(id, (bytes.get(id) ?? 0) + size);
  }
  return bytes;
}

/** Files that neither the server nor this phone has, unless they were freed on purpose. */
async function markExpiredTransfers(root: Nuvra, account: string): Promise<void> {
  const now = new Date().toISOString();
  for (const { transfer } of await root._loadTransferRows(account, OUT_OF_DATE, [now])) {
    if (transfer.purged || transfer.error || (await loadLocalCopy(account, transfer))) continue;
    await root._changeTransfer(account, transfer, EXPIRED);
  }
}

const idOf = (row: Row): string => String(row['msg_id']);
const sizeOf = ({ filesize = 0 }: FileTransferMetadata): number => filesize;

/** Null: nothing was ever exchanged. The same record when nothing has changed. */
function withStorage(contact: Contact, bytes: number | null): Contact {
  const [storage, prettyStorage] = [bytes ?? 0, bytes === null ? '' : formatBytes(bytes)];
  const isSame = contact.storage === storage && (contact.prettyStorage ?? '') === prettyStorage;
  return isSame ? contact : { ...contact, storage, prettyStorage };
}
