import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { Row } from '../platform/database';
import {
  buildDelete,
  buildRelatedSelect,
  buildSelect,
  chunks,
  describe,
  fileTransferOf,
  type Payload,
  parse,
  rowPeer,
  whyNot,
} from './bulkDeleteCodec';
import type { ContactChange } from './contactPreviews';
import { isSamePeer } from './peerAddresses';

export interface BulkDeletion {
  ids: Set<string>;
  /** By contact id. */
  contacts: Map<string, ContactChange>;
}
type Selection = Map<string, Row>;

/** Another device of the user asks all of them to delete a selection. Whoever calls has checked who asks. */
export const bulkDeletes = operations({
  /** Null when nothing was deleted. */
  async applyMessagesBulkDelete(
    body: unknown,
    source: string,
    messageId: string | null = null,
  ): Promise<BulkDeletion | null> {
    const request = parse(body);
    if ('error' in request) {
      timestampedLog('[message] bulk delete', messageId, source, 'ignored:', request.error);
      return null;
    }
    const { payload } = request;
    const { accountId: account } = this.state;
    if (payload.deviceId === this.deviceId || this._appliedBulkDeletes.has(payload.id) || !account) return null;
    this._appliedBulkDeletes.add(payload.id);
    try {
      const selection = await selectForBulkDelete(this, account, payload);
      timestampedLog('[message] bulk delete', source, describe(payload.criteria), selection.size, 'messages');
      if (selection.size === 0) return null;
      const ids = [...selection.keys()];
      await this._noteDeleted(account, ids);
      for (const some of chunks(ids)) await this.ExecuteQuery(...buildDelete(account, some));
      this._locationEngine.stopSharesUnder(ids);
      if (payload.files) await deleteFilesOf(this, account, selection);
      return { ids: new Set(ids), contacts: await this._refreshAfterBulkDelete(selection, new Set(ids)) };
    } catch (error) {
      this._appliedBulkDeletes.delete(payload.id); // a copy that comes later gets another chance
      timestampedLog('[message] bulk delete failed:', (error as Error).message);
      return null;
    }
  },

  async _refreshAfterBulkDelete(selection: Selection, ids: ReadonlySet<string>): Promise<Map<string, ContactChange>> {
    this._removeContactMessages([...ids]);
    const peers = new Set([...selection.values()].map(rowPeer));
    const changes = await this._forgetInContacts(peers, ids);
    const { selectedContact } = this.state;
    if (selectedContact && [...peers].some(this._isOpenChat))
      void this.getMessages(selectedContact, { origin: 'bulk-delete' });
    return changes;
  },
});

async function selectForBulkDelete(root: Nuvra, account: string, { cascade, criteria }: Payload): Promise<Selection> {
  const contacts = root.lookupContacts(criteria.contact);
  const addresses = [...new Set([criteria.contact, ...contacts.flatMap(root.getAllContactUris)])];
  const candidates = rowsOf(await root.ExecuteQuery(...buildSelect(account, criteria, addresses)));
  const selection: Selection = new Map();
  const add = (rows: Row[]): string[] => {
    const fresh = rows.filter(({ msg_id }) => msg_id && !selection.has(String(msg_id)));
    for (const row of fresh) selection.set(String(row['msg_id']), row);
    return fresh.map(({ msg_id }) => String(msg_id));
  };
  let added = add(candidates.filter((row) => !whyNot(row, criteria)));
  // Senders choose ids: what refers to the same one in another conversation means something else.
  const isTheirs = (row: Row): boolean => [...addresses, account].some((address) => isSamePeer(address, rowPeer(row)));
  while (cascade && added.length > 0) {
    const related: Row[] = [];
    for (const some of chunks(added))
      related.push(...rowsOf(await root.ExecuteQuery(...buildRelatedSelect(account, some))));
    added = add(related.filter(isTheirs));
  }
  return selection;
}

async function deleteFilesOf(root: Nuvra, account: string, selection: Selection): Promise<void> {
  for (const [id, row] of selection) {
    root._stopTransfers(id);
    const transfer = fileTransferOf(row);
    if (transfer) await root._removeTransferFiles(account, { ...transfer, transfer_id: id }).catch(() => undefined);
  }
}
