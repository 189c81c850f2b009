import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { FILES_PURGE_REQUEST } from '../foundation/contentTypes';
import { fileKind } from '../foundation/fileKinds';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import { chunks } from '../messaging/bulkDeleteCodec';
import { rowDate } from '../messaging/messageRows';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import { type FilesPurge, parsePurge } from './filesPurge';
import {
  type FreedSpace,
  type FreeSpaceFilter,
  type FreeSpaceInventory,
  selectTransfers,
  type StoredTransfer,
} from './freeSpaceRules';
import type { TransferRow } from './storedTransfers';
import { loadLocalCopy, peerOf } from './transferPaths';

const PURGES_REMEMBERED = 200;

/** What has not left yet, or could not, is nowhere else. */
const hasLeft = ({ direction, pending, received }: Row): boolean =>
  pending !== 1 && (direction !== 'outgoing' || received !== 0);

/** The server keeps files for some weeks. */
const isGivenUp = ({ until }: FileTransferMetadata): boolean => !!until && Date.parse(until) < Date.now();

export const freeingSpace = operations({
  async loadFreeSpaceInventory(): Promise<FreeSpaceInventory> {
    const { accountId: account } = this.state;
    if (!account) return { rows: [], names: {} };
    // The server never gets recordings of conferences.
    const found = (await this._loadTransferRows(account)).filter(({ row, transfer }) => hasLeft(row) && transfer.url);
    const rows = (await Promise.all(found.map((one) => storedTransfer(account, one)))).filter((row) => row !== null);
    const addresses = [...new Set(rows.map(({ contact }) => contact))];
    const names = addresses.map((address) => [address, this.lookupContact(address)?.name || address]);
    return { rows, names: Object.fromEntries(names) };
  },

  /** The messages stay, and offer to fetch their files again while the server has them. Null for an empty selection. */
  async freeUpSpace(rows: StoredTransfer[], filter: FreeSpaceFilter, announce = true): Promise<FreedSpace | null> {
    const { accountId: account } = this.state;
    const session = this._session;
    const chosen = selectTransfers(rows, filter, Date.now());
    if (chosen.length === 0) return null;
    const result: FreedSpace = { freed: 0, ids: [], errors: 0, announced: false };
    for (const { id } of chosen) {
      const freed = await purgeTransfer(this, account, id);
      if (freed === null) result.errors += 1;
      else result.ids.push(id);
      result.freed += freed ?? 0;
    }
    result.announced = announce && session.lasts && announcePurge(this, result.ids);
    return result;
  },

  /** Another device of the user has freed its space. */
  async applyFilesPurge(body: unknown, origin: string, messageId: string | null): Promise<void> {
    const { accountId: account } = this.state;
    const purge = parsePurge(body);
    if (!purge || purge.deviceId === this.deviceId) return;
    timestampedLog('[file] another device has freed', purge.ids.length, 'files:', origin, messageId);
    await this._purgeTurns.take(account, () => followPurge(this, account, purge));
  },
});

/** One after the other: each adds to what is known to be done, and comes again with the next sync. */
async function followPurge(root: Nuvra, account: string, { id: purgeId, ids }: FilesPurge): Promise<void> {
  const key = `appliedFilesPurges.${account}`;
  const applied = (await jsonStore.get<string[]>(key).catch(() => null)) ?? [];
  if (applied.includes(purgeId)) return;
  for (const id of ids) await purgeTransfer(root, account, id, isGivenUp);
  await jsonStore.set(key, [...applied, purgeId].slice(-PURGES_REMEMBERED));
}

async function storedTransfer(account: string, { row, transfer }: TransferRow): Promise<StoredTransfer | null> {
  const copy = await loadLocalCopy(account, transfer);
  return (
    copy && {
      id: String(row['msg_id']),
      contact: peerOf(account, transfer),
      kind: fileKind(transfer.filename, transfer.filetype),
      size: copy.size,
      timestamp: rowDate(row).getTime(),
      isLastCopy: isGivenUp(transfer),
    }
  );
}

/** Answers the bytes, or null when the file should have gone and is still here. */
async function purgeTransfer(
  root: Nuvra,
  account: string,
  id: string,
  isKept: (transfer: FileTransferMetadata) => boolean = () => false,
): Promise<number | null> {
  try {
    const transfer = await root._loadTransfer(account, id);
    if (!transfer?.url || isKept(transfer)) return 0;
    const bytes = await root._removeTransferFiles(account, transfer);
    await root._changeTransfer(account, transfer, { local_url: null, purged: true });
    return bytes;
  } catch (error) {
    timestampedLog('[file]', id, 'was not removed:', (error as Error).message);
    return null;
  }
}

/** To the user's other devices. Answers whether it went out. */
function announcePurge(root: Nuvra, ids: string[]): boolean {
  if (!root.canSend() || ids.length === 0) return false;
  for (const some of chunks(ids)) {
    const purge_id = phone.crypto.uuid();
    const body = JSON.stringify({ purge_id, device_id: root.deviceId, ids: some });
    root._sendMessage({
      address: root.state.accountId,
      body,
      id: purge_id,
      contentType: FILES_PURGE_REQUEST,
      timestamp: new Date(),
      skipDisposition: true,
    });
  }
  return true;
}
