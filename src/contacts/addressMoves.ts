import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { pathSegment } from '../foundation/pathSegment';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import { type AddressForm, movedRow, roomForm, splitUris } from './addressForms';

/** An address as it was, and as it is from now on. */
export type AddressMove = readonly [string, string];

/** Conversations of older versions, moved once to the address under which they are looked for today. */
export const addressMoves = operations({
  /** Before the contacts are read. */
  _migrateVideoconferenceRooms(): Promise<void> {
    return this._onceForAccount('conf_domain_v1.', async (account) => {
      await this._moveAddresses(account, roomForm);
    });
  },

  _abMigrateStoreToCanonical(): Promise<void> {
    return this._onceForAccount('ab_store_canon_v1.', async (account) => {
      const changed = await this._moveAddresses(account, this._abStoredUri);
      // Forced, or memory keeps the old addresses and the next save writes them back.
      if (changed > 0) await this.loadNuvraContacts('store-canonicalised', true);
    });
  },

  /** What fails is not marked as done, and is tried again. */
  async _onceForAccount(marker: string, work: (account: string) => Promise<void>): Promise<void> {
    const { accountId } = this.state;
    const session = this._session;
    if (!accountId) return;
    const key = marker + accountId;
    try {
      if (await phone.keyValue.get(key).catch(() => null)) return;
      await work(accountId);
      if (!session.lasts) return; // perhaps deleted, with all its marks
      await phone.keyValue.set(key, String(Date.now()));
      timestampedLog('[ab] [migrate] done:', marker);
    } catch (error) {
      timestampedLog('[ab] [migrate] not finished:', marker, error);
    }
  },

  /** Answers how many contacts have changed. */
  async _moveAddresses(account: string, form: AddressForm): Promise<number> {
    const contacts = rowsOf(
      await this.ExecuteQuery('select contact_id, uri, uris from contacts where account = ?', [account]),
    );
    const messages = rowsOf(
      await this.ExecuteQuery(
        `select from_uri as uri from messages where account = ?1
          union select to_uri from messages where account = ?1`,
        [account],
      ),
    );
    const addresses = new Set(
      [...contacts, ...messages].flatMap((row) => [String(row['uri'] ?? ''), ...splitUris(row)]),
    );
    // The account's own rows are found by its address as it is.
    addresses.delete(account);
    const targets = [...addresses].map((address) => [address, form(address)] as const);
    const moves = targets.filter(([address, target]) => address.trim() && target !== address);
    timestampedLog('[ab] [migrate] addresses to move:', moves.length);
    await this._moveConversations(account, moves);
    return moveContacts(this, account, contacts, form);
  },

  async _moveConversations(account: string, moves: readonly AddressMove[]): Promise<void> {
    if (moves.length === 0) return;
    await moveMessages(this, account, moves);
    await moveFolders(this, account, moves);
  },

  /** Rejects when the database does. */
  async _rewriteContactFilePaths(account: string, from: string, to: string): Promise<void> {
    const [old, now] = [from, to].map((address) => `/${account}/${address}/`);
    // The file's address at the server names the peer too, and stays as it was.
    await this.ExecuteQuery(
      `update messages set local_url = replace(local_url, ?1, ?2), metadata = case
          when json_valid(metadata) and json_extract(metadata, '$.url') is not null
          then json_set(replace(metadata, ?1, ?2), '$.url', json_extract(metadata, '$.url'))
          else replace(metadata, ?1, ?2) end
        where account = ?3 and (instr(local_url, ?1) > 0 or instr(metadata, ?1) > 0)`,
      [old!, now!, account],
    );
  },
});

/** Reads the messages once, and not once for each address. */
async function moveMessages(root: Nuvra, account: string, moves: readonly AddressMove[]): Promise<void> {
  const update = (column: 'from_uri' | 'to_uri'): Promise<unknown> =>
    root.ExecuteQuery(
      `with moves (old, new) as materialized (select value ->> 0, value ->> 1 from json_each(?1))
        update messages set ${column} = new from moves where account = ?2 and ${column} = old`,
      [JSON.stringify(moves), account],
    );
  await Promise.all([update('from_uri'), update('to_uri')]);
}

/** What stayed under the old name would outlive the conversation when that is deleted. */
async function moveFolders(root: Nuvra, account: string, moves: readonly AddressMove[]): Promise<void> {
  const home = `${phone.files.documents}/${pathSegment(account)}`;
  const folders = new Set(await phone.files.names(home).catch(() => []));
  for (const [from, to] of moves) {
    if (!folders.has(from)) continue;
    try {
      await moveInto(`${home}/${from}`, `${home}/${pathSegment(to)}`);
      await root._rewriteContactFilePaths(account, from, to);
    } catch (error) {
      timestampedLog('[ab] [migrate] files stay under', from, error);
    }
  }
}

/** A contact gives way to another one, but not to a tombstone: that goes with the next sweep. */
async function moveContacts(root: Nuvra, account: string, rows: Row[], form: AddressForm): Promise<number> {
  const moves = rows.flatMap((row) => {
    const moved = movedRow(row, form);
    return moved ? { row, moved } : [];
  });
  const move = async ({ moved, row }: (typeof moves)[number]): Promise<Row | null> => {
    const { rowsAffected } = await root.ExecuteQuery(
      `update contacts set uri = ?1, uris = ?2 where account = ?3 and contact_id = ?4 and (uri = ?1 or not exists (
        select 1 from contacts
        where account = ?3 and contact_id != ?4 and uri = ?1 collate nocase and ifnull(deleted, 0) = 0))`,
      [moved.uri, moved.uris, account, row['contact_id']!],
    );
    return rowsAffected === 0 ? row : null;
  };
  // Issued together, they are stored together.
  const staying = (await Promise.all(moves.map(move))).filter((row) => row !== null);
  const changed = moves.length - staying.length;
  // Whoever held the address may have moved on by now.
  if (staying.length > 0 && changed > 0) return changed + (await moveContacts(root, account, staying, form));
  for (const { uri } of staying) timestampedLog('[ab] [migrate]', uri, 'stays: another row holds its new address');
  return changed;
}

/** Moves a folder to a place where there may be one already. A file that is in both stays in both. */
async function moveInto(from: string, to: string): Promise<void> {
  const { exists, list, move } = phone.files;
  if (!(await exists(to))) return move(from, to);
  for (const { isFile, name, path } of await list(from)) {
    const place = `${to}/${name}`;
    if (!isFile || !(await exists(place))) await moveInto(path, place);
  }
}
