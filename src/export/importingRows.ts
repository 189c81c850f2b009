import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { parseChatMetadata } from '../foundation/chatMetadata';
import { FILE } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { textOrEmpty } from '../foundation/outsideInput';
import { ownFile } from '../foundation/ownFiles';
import { writeWhole } from '../foundation/writeWhole';
import { canonicalPeerUri } from '../messaging/peerAddresses';
import { idThere } from '../messaging/takenIds';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import { peerOf } from './backupFiles';
import { logExport } from './exportRouter';
import { safeSeg } from './exportPlaces';
import { contactUris, type OfferedItem } from './importClient';
import { messageColumns } from './messageColumns';

/**
 * Nobody hears of an old message again: what had not left yet counts as failed, so that the user decides, and senders have
 * long heard that theirs came.
 */
function atRest(row: Row): Row {
  if (row['direction'] === 'incoming') return row['received'] ? row : { ...row, received: 1 };
  return row['pending'] === 1 ? { ...row, pending: 0, sent: 1, received: 0 } : row;
}

/** How the other phone keeps a file: its paths mean nothing here. */
const keptFields = ['local_url', 'path', 'thumbnail', 'error', 'failed', 'paused', 'preview', 'purged'] as const;

/** What comes from another phone of the user, or from a backup. Nothing that is here already changes. */
export const importingRows = operations({
  async getLocalContactUris(): Promise<Set<string>> {
    try {
      const rows = await this.ExecuteQuery('select uri, uris from contacts where account = ?', [this.state.accountId]);
      return new Set(rowsOf(rows).flatMap(contactUris));
    } catch (error) {
      logExport('getLocalContactUris failed:', (error as Error).message);
      return new Set();
    }
  },

  /** Of what is offered. What was deleted here is among them: it doesn't come back. */
  async getLocalExportIds(kind: string, offered: readonly OfferedItem[] = []): Promise<Set<string>> {
    try {
      if (kind === 'contacts') {
        const contacts = await this.ExecuteQuery('select uri from contacts where account = ?', [this.state.accountId]);
        return new Set(rowsOf(contacts).map(({ uri }) => textOrEmpty(uri)));
      }
      const held = kind === 'files' ? await loadHeldFiles(this) : await this._localMessageIds();
      const ids = await this._idsHere(offered.map(({ contact, id }) => ({ id: idThere(id, contact), peer: contact })));
      return new Set(offered.flatMap(({ id }, index) => (held.has(ids[index]!) ? [id] : [])));
    } catch (error) {
      logExport('getLocalExportIds failed:', (error as Error).message);
      return new Set();
    }
  },

  /** Answers how many are new here. */
  async importExportMessageRows(rows: readonly Row[], origin: string): Promise<number> {
    const named = await withIdsHere(this, rows);
    return (await Promise.all(named.map((row) => this.importExportMessageRow(row, origin)))).filter(Boolean).length;
  },

  /** Answers whether it is new here. */
  async importExportMessageRow(row: Row, origin: string | null = null): Promise<boolean> {
    if (!row?.['msg_id']) return false;
    const values: Row = {
      ...atRest(row),
      account: this.state.accountId,
      origin: origin || textOrEmpty(row['origin']) || null,
    };
    const columns = messageColumns.filter((column) => Object.hasOwn(values, column));
    const { rowsAffected } = await this.ExecuteQuery(
      `insert or ignore into messages (${columns.join(', ')}) values (${columns.map(() => '?').join(', ')})`,
      columns.map((column) => values[column] ?? null),
    );
    return rowsAffected > 0;
  },

  /** Answers whether the file is here now. Without data, only a message that is new is stored. */
  async saveImportedExportFile(given: Row, data: Uint8Array | null, origin: string | null): Promise<boolean> {
    const session = this._session;
    const { accountId } = this.state;
    try {
      const [row] = (await withIdsHere(this, [given])) as [Row];
      const record = { ...parseChatMetadata(textOrEmpty(row['metadata'])) };
      const transferId = record.transfer_id || textOrEmpty(row['related_msg_id']) || textOrEmpty(row['msg_id']);
      const filename = record.filename || record.local_url?.split('/').at(-1) || textOrEmpty(row['msg_id']);
      for (const field of keptFields) delete record[field];
      const isOwn = canonicalPeerUri(textOrEmpty(row['from_uri'])) === canonicalPeerUri(accountId);
      const peer = textOrEmpty(isOwn ? row['to_uri'] : row['from_uri']);
      const folder = [phone.files.documents, ...[accountId, peer, transferId].map(safeSeg)].join('/');
      const path = data && `${folder}/${safeSeg(filename)}`;
      if (path) {
        await phone.files.makeFolder(folder);
        await writeWhole(path, data);
        record.local_url = path;
      }
      if (!session.lasts) {
        if (path) await phone.files.remove(path);
        return false;
      }
      const metadata = JSON.stringify(record);
      await this.importExportMessageRow({ ...row, metadata, local_url: path }, origin);
      if (!path) return false;
      // One that still had to be decrypted here came open: its sender may hear that it was seen.
      const encrypted = path.endsWith('.asc') ? 'encrypted' : 'iif(encrypted = 1, 2, encrypted)';
      await this.ExecuteQuery(
        `update messages set local_url = ?, metadata = ?, category = coalesce(?, category), encrypted = ${encrypted}
         where account = ? and msg_id = ?`,
        [path, metadata, this._classifyMessageCategory(FILE, metadata, null, null), accountId, row['msg_id']!],
      );
      return true;
    } catch (error) {
      logExport('saveImportedExportFile failed:', (error as Error).message);
      return false;
    }
  },

  async logImportedOrigin(origin: string): Promise<number> {
    if (!origin) return 0;
    try {
      const counted = await this.ExecuteQuery('select count(*) as c from messages where account = ? and origin = ?', [
        this.state.accountId,
        origin,
      ]);
      const count = Number(rowsOf(counted)[0]?.['c'] ?? 0);
      logExport('messages with imported origin', JSON.stringify(origin), '=', count);
      return count;
    } catch (error) {
      logExport('logImportedOrigin failed:', (error as Error).message);
      return 0;
    }
  },

  async importExportContactRow(row: Row): Promise<boolean> {
    const uri = textOrEmpty(row?.['uri']);
    if (!uri) return false;
    const { rowsAffected } = await this.ExecuteQuery(
      `insert or ignore into contacts (account, contact_id, uri, name, organization, tags, email, public_key, timestamp,
         direction, conference) values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      [
        this.state.accountId,
        textOrEmpty(row['contact_id']) || uri,
        uri,
        textOrEmpty(row['name']),
        textOrEmpty(row['organization']),
        textOrEmpty(row['tags']),
        textOrEmpty(row['email']),
        textOrEmpty(row['public_key']) || null,
        Number(row['timestamp']) || Math.floor(Date.now() / 1000),
        textOrEmpty(row['direction']) || 'incoming',
        Number(row['conference']) || 0,
      ],
    );
    return rowsAffected > 0;
  },

  /** Screens show what has come: also who has written, and what was said last. */
  async _showImported(): Promise<void> {
    await this.loadNuvraContacts('import-contacts', true);
    await this.addChatContacts();
    void showLastTexts(this);
    const { selectedContact } = this.state;
    if (selectedContact) await this.getMessages(selectedContact, { origin: 'restore-messages' });
  },

  /** For a run of the importer: it ends with the sign-in that it began in. */
  _importLasts(): () => boolean {
    const session = this._session;
    return () => session.lasts;
  },
});

async function showLastTexts(root: Nuvra): Promise<void> {
  const session = root._session;
  for (const contact of root.state.allContacts) {
    const text = contact.lastMessage ? null : await root._lastTextMessageFor(contact);
    if (!session.lasts) return;
    if (text?.lastMessage)
      await root.changeContact(contact.id, ({ lastMessage }) => (lastMessage ? null : text), 'imported');
  }
}

export const idThereOf = (row: Row, account: string): string => idThere(String(row['msg_id']), peerOf(row, account));

/** Something from another conversation may have the id of one of these by now. `author`: whose rows they were. */
export async function withIdsHere(root: Nuvra, rows: readonly Row[], author = root.state.accountId): Promise<Row[]> {
  const ids = await root._idsHere(rows.map((row) => ({ id: idThereOf(row, author), peer: peerOf(row, author) })));
  return rows.map((row, index) => (row['msg_id'] === ids[index] ? row : renamed(row, ids[index]!)));
}

/** The record of a file names its message. */
function renamed(row: Row, id: string): Row {
  const record = row['content_type'] === FILE && parseChatMetadata(textOrEmpty(row['metadata']));
  return { ...row, msg_id: id, ...(record && { metadata: JSON.stringify({ ...record, transfer_id: id }) }) };
}

async function loadHeldFiles(root: Nuvra): Promise<Set<string>> {
  const found = await root.ExecuteQuery(
    `select msg_id, metadata, local_url, deleted from messages where account = ? and content_type = '${FILE}'`,
    [root.state.accountId],
  );
  const rows = rowsOf(found);
  const held = await Promise.all(rows.map(async (row) => Boolean(row['deleted']) || (await hasFile(row))));
  return new Set(rows.filter((_, index) => held[index]).map(({ msg_id }) => textOrEmpty(msg_id)));
}

async function hasFile({ metadata, local_url }: Row): Promise<boolean> {
  const path = ownFile(parseChatMetadata(textOrEmpty(metadata))?.local_url || textOrEmpty(local_url));
  return path !== null && (await phone.files.exists(path));
}
