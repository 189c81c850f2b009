import { deletedCalls } from '../calls/history/deletedCalls';
import { type Condition, exchangedWith } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { LOCATION } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { isPgpEncryptedBody } from '../foundation/messageBody';
import { deletingOnFullPhone } from '../foundation/noSpace';
import { IS_NO_OWED_END } from '../foundation/tables/messages';
import type { Row } from '../platform/database';
import { rowPeer } from './bulkDeleteCodec';
import { partsToSend } from './longTexts';
import { canonicalPeerUri } from './peerAddresses';
import { idThere } from './takenIds';
import { CHUNK_THRESHOLD_BYTES } from './textChunks';

/** Messages, and what refers to them. Asked for both at once, the database would read every message of the account. */
const WITH_RELATED = `rowid in (
  select rowid from messages where account = ?1 and msg_id in (select value from json_each(?2))
  union all
  select rowid from messages where account = ?1 and related_msg_id in (select value from json_each(?2)))`;

/** Only these went to the server in parts. */
const IS_LONG_TEXT = `content_type like 'text/%' and length(cast(content as blob)) > ${CHUNK_THRESHOLD_BYTES}`;

/** Deleting single messages, here and, when the user wants it, everywhere. */
export const deletingMessages = operations({
  /**
   * Senders choose ids, and may take those of others: what is deleted by its id must stand in the conversation in which
   * that is wanted. Rows that name nobody are deleted without an address.
   */
  _standsWith(address: string): Condition {
    if (!address) return { text: 'true', values: [] };
    const addresses = this._addressesOf(address).map(canonicalPeerUri);
    const { text, values } = exchangedWith(this.state.accountId, addresses, { ignoringCase: true });
    return { text: `iif(${text}, 1, 0)`, values }; // so that the database looks for the ids first
  },

  /** A peer wants it, or has chosen the id: what others wrote stays, the user too. */
  async _deleteForPeer(id: string, peer: string, reason: string, remote = false): Promise<void> {
    const here = await this._idHere(id, peer);
    if (await this._allowRemoval(peer, here)) await this.deleteMessage(here, peer, remote, false, reason);
  },

  /** On all devices and at the other side too, unless `remote` says otherwise. */
  async deleteMessage(
    id: string,
    address: string,
    remote = true,
    alsoLaterThatDay = false,
    reason: string | null = null,
  ): Promise<void> {
    if (!id) return;
    const bubble = this._messagesFor(address).find(({ _id }) => _id === id);
    if (bubble?.contentType === LOCATION) this._endShareOfBubble(id);
    if (!this.state.accountId) await this.waitForContactsLoaded(); // a notification opens its chat before that
    const later = alsoLaterThatDay ? await loadLaterThatDay(this, id, address) : [];
    if (await this._deleteForGood([id, ...later], address, remote, reason)) this.deleteRenderMessage(id, address);
  },

  /** The chosen files of a conversation, with their messages. */
  async deleteFiles(address: string, ids: string[] = [], remote = false): Promise<void> {
    await this._deleteForGood(ids, address, remote, 'user:delete-history');
  },

  /**
   * The server hears of it first: should the app end in between, nothing comes back. False when the database refused;
   * the messages are still there then.
   */
  async _deleteForGood(ids: string[], address: string, remote: boolean, reason: string | null): Promise<boolean> {
    const { accountId: account } = this.state;
    const theirs = this._standsWith(address);
    const unique = await withoutOthers(this, account, [...new Set(ids)], theirs);
    for (const id of unique) this._takenBack.add(id);
    try {
      const rows = await deletingOnFullPhone(
        () => deleteRows(this, unique, address, remote),
        () => this._deleteFilesOf(unique, address),
      );
      timestampedLog('[message] deleted', rows, 'rows for', unique.length, 'messages:', reason ?? 'no reason');
      this._locationEngine.stopSharesUnder(unique);
      this._locationEngine.handshakes.forget(unique);
      this._removeContactMessages(unique);
      await this._forgetInContacts([address], new Set(unique));
      return true;
    } catch (error) {
      timestampedLog('[message] not deleted:', (error as Error).message);
      for (const id of unique) this._takenBack.delete(id);
      return false;
    }
  },

  /**
   * No synchronisation brings them back. Answers under which ids the server knows them, for a long text went there in
   * parts, and with whom each was exchanged: with `address`, where there is nothing here yet.
   */
  async _noteDeleted(account: string, ids: string[], address = ''): Promise<Map<string, string>> {
    const result = await this.ExecuteQuery(
      `select msg_id, call_id, direction, from_uri, to_uri, content_type, iif(${IS_LONG_TEXT}, content, '') as content
       from messages where account = ? and msg_id in (select value from json_each(?))`,
      [account, JSON.stringify(ids)],
    );
    const peers = new Map(ids.map((id) => [idThere(id, address), address]));
    for (const row of rowsOf(result)) for (const id of partIds(row)) peers.set(id, rowPeer(row) || address);
    const calls = rowsOf(result).flatMap(({ call_id }) => (call_id ? String(call_id) : []));
    if (calls.length > 0) await deletedCalls.note(account, calls);
    await this._noteRemoved(account, 'deleted', peers);
    return peers;
  },

  /** A broken row that has no id to be deleted by. */
  async deleteRawMessage(rowid: number): Promise<void> {
    await this.ExecuteQuery('delete from messages where rowid = ?', [rowid]);
  },

  /** Removed on another device. The row stays, hidden, and is not shown again with its conversation. */
  async deleteMessageSync(id: string, address: string): Promise<void> {
    if (!id) return;
    const theirs = this._standsWith(address);
    const { rowsAffected } = await this.ExecuteQuery(
      `update messages set deleted = 2 where ${WITH_RELATED} and ${theirs.text}`,
      [this.state.accountId, JSON.stringify([id]), ...theirs.values],
    );
    if (rowsAffected > 0) this._takenBack.add(id); // what belongs to it may be on its way out
    this._locationEngine.stopSharesUnder([id]);
    if (rowsAffected > 0) this._removeContactMessages([id]);
    else this._forgetPushedMessages([id]);
    this.deleteRenderMessage(id, address);
  },

  /** The bubble, and the notes that refer to it. Another chat may show something else under this id. */
  deleteRenderMessage(id: string, address: string): void {
    if (!this._isOpenChat(address)) return;
    const related = this._messagesFor(address).filter(
      ({ metadata, related_msg_id }) => related_msg_id === id || metadata['sessionId'] === id,
    );
    this._removeContactMessages([id, ...related.map(({ _id }) => _id)]);
  },
});

/** Answers how many. It goes on when the user leaves meanwhile: the server hears of it once they are back. */
async function deleteRows(root: Nuvra, ids: string[], address: string, remote: boolean): Promise<number> {
  const { accountId: account } = root.state;
  const theirs = root._standsWith(address);
  const peers = await root._noteDeleted(account, ids, address);
  if (remote) {
    const subjects = [...peers].map(([id, peer]) => ({ id, data: { uri: peer } }));
    root._addToJournal('removeMessage', subjects);
  }
  void root._deleteFilesOf(ids, address); // reads the rows before they go
  const { rowsAffected } = await root.ExecuteQuery(`delete from messages where ${WITH_RELATED} and ${theirs.text}`, [
    account,
    JSON.stringify(ids),
    ...theirs.values,
  ]);
  return rowsAffected;
}

/** Without the ids of what stands in other conversations. */
async function withoutOthers(root: Nuvra, account: string, ids: string[], theirs: Condition): Promise<string[]> {
  const result = await root.ExecuteQuery(
    `select msg_id from messages where account = ? and msg_id in (select value from json_each(?)) and not (${theirs.text})`,
    [account, JSON.stringify(ids), ...theirs.values],
  );
  const others = new Set(rowsOf(result).map(({ msg_id }) => msg_id));
  return ids.filter((id) => !others.has(id));
}

/** What nobody has opened yet came as it is, in one part. */
function partIds(row: Row): string[] {
  const { content, content_type, msg_id } = row;
  const text = isPgpEncryptedBody(content) ? '' : String(content ?? '');
  return partsToSend(idThere(String(msg_id), rowPeer(row)), text, String(content_type)).map(({ id }) => id);
}

/** From this message to the end of its day, as the user's clock has it. */
async function loadLaterThatDay(root: Nuvra, id: string, address: string): Promise<string[]> {
  const { accountId: account } = root.state;
  const found = await root.ExecuteQuery('select unix_timestamp from messages where account = ? and msg_id = ?', [
    account,
    id,
  ]);
  const from = Number(rowsOf(found)[0]?.['unix_timestamp']);
  if (!from) return [];
  const midnight = new Date(from * 1000).setHours(24, 0, 0, 0) / 1000;
  const exchanged = exchangedWith(account, [canonicalPeerUri(address)]);
  const rows = await root.ExecuteQuery(
    `select msg_id from messages where ${exchanged.text} and unix_timestamp >= ? and unix_timestamp < ? and ${IS_NO_OWED_END}
     order by unix_timestamp`,
    [...exchanged.values, from, midnight],
  );
  return rowsOf(rows).map(({ msg_id }) => String(msg_id));
}
