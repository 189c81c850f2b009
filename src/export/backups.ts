import type { ContactChange } from '../contacts/changeContact';
import type { Contact } from '../contacts/contact';
import { hasTag, without } from '../contacts/contactTags';
import { isSameAddress } from '../contacts/conversationRows';
import { isDeletedContact } from '../contacts/deletionMarks';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { chunkArray } from '../foundation/chunkArray';
import { rowsOf } from '../foundation/database';
import type { MessageRow } from '../foundation/messageConverters';
import { timestampedLog } from '../foundation/log';
import { isNoSpace, NOT_ENOUGH_SPACE } from '../foundation/noSpace';
import { listOf, recordOf, textOrEmpty } from '../foundation/outsideInput';
import { pathSegment } from '../foundation/pathSegment';
import { writeWhole } from '../foundation/writeWhole';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import {
  asStranger,
  type BackedUpContact,
  backedUpContact,
  backupName,
  CONTACTS_PREFIX,
  type ContactBackup,
  type Conversation,
  conversationsOf,
  isBackup,
  MESSAGES_PREFIX,
  type MessageBackup,
  timeInName,
} from './backupFiles';
import type { DataSource } from './exportDataProvider';
import { idThereOf, withIdsHere } from './importingRows';
import { messageColumns } from './messageColumns';

const RESTORED_AT_ONCE = 300;

type Restorable = BackedUpContact & { uri: string };

export type BackupResult = { ok: true; count: number; path: string } | { ok: false; count: 0; path?: undefined };

/** Whoever reports a success has to say that nothing is missing. */
export type RestoreResult =
  { ok: true; added: number; missing: 0; error?: undefined } | { ok: false; added: number; error: string };

export type BackupPreview =
  | {
      ok: true;
      total: number;
      newCount: number;
      timestamp: string;
      account: string;
      contacts: Conversation[];
    }
  | { ok: false; error: string };

const SIGNED_OUT = 'You have signed out meanwhile.';

const counted = (count: number, what: string): string => `${count} ${what}${count === 1 ? '' : 's'}`;
const restored = (added: number, missing: number, what: string): RestoreResult =>
  missing > 0
    ? { ok: false, added, error: `${counted(missing, what)} could not be stored.` }
    : { ok: true, added, missing: 0 };
const newestFirst = (one: MessageBackup, other: MessageBackup): number =>
  (other.timestamp || other.name).localeCompare(one.timestamp || one.name);

async function writeBackup(folder: string, name: string, text: string): Promise<string> {
  const path = `${folder}/${name}`;
  await phone.files.makeFolder(folder);
  await writeWhole(path, text);
  return path;
}

/** Contacts and messages as files on this phone, and back. A restore only adds what is missing. */
export const backups = operations({
  backupContacts(): Promise<BackupResult> {
    return backUp(this, 'contact', async (account, timestamp) => {
      const rows = rowsOf(
        await this.ExecuteQuery(
          `select contact_id, remote_id, uri, uris, name, organization, email, tags, public_key, timestamp, properties,
             local_properties, deleted_timestamp
           from contacts where account = ? and uri != '' and ifnull(deleted, 0) = 0`,
          [account],
        ),
      );
      const groups = this.state.connection?.addressbook.groups ?? [];
      const plainGroups = Array.from(groups as Iterable<unknown>);
      const file = {
        timestamp,
        account,
        source: 'local-device',
        contacts: rows.map((row) => backedUpContact(row['deleted_timestamp'] ? asStranger(row) : row)),
        groups: plainGroups,
      };
      const folder = `${this._abDumpDir(account)}/history`;
      const path = await writeBackup(folder, backupName(CONTACTS_PREFIX, timestamp), JSON.stringify(file, null, 2));
      timestampedLog(`[ab] manual backup ${path} (${rows.length} contacts)`);
      return { path, count: rows.length };
    });
  },

  backupMessages(): Promise<BackupResult> {
    return backUp(this, 'message', async (account, timestamp) => {
      const messages = rowsOf(
        await this.ExecuteQuery(`select ${messageColumns.join(', ')} from messages where account = ?`, [account]),
      );
      const about = { timestamp, account, source: 'local-device', schema: 'messages-v1', count: messages.length };
      const text = JSON.stringify({ ...about, messages });
      const path = await writeBackup(
        `${this._msgDumpDir(account)}/history`,
        backupName(MESSAGES_PREFIX, timestamp),
        text,
      );
      timestampedLog(`[backup] messages backup ${path} (${messages.length} messages)`);
      return { path, count: messages.length };
    });
  },

  _msgDumpDir(account: string): string {
    return `${phone.files.documents}/${pathSegment(account)}/messages`;
  },

  /** What the export reads with. Its texts are complete only once links were looked for everywhere. */
  async _exportSource(): Promise<DataSource> {
    const { accountId: account } = this.state;
    await this._findAllLinks(account);
    const keys = await this._keysOnceKnown();
    return {
      query: async (text, values) => rowsOf(await this.ExecuteQuery(text, values)),
      open: async (row) => {
        const sealed = row as unknown as MessageRow;
        const opened = keys?.private ? await this.decryptMessage(sealed, keys.private, account) : sealed;
        return opened.content ?? '';
      },
    };
  },

  async listMessageBackups(): Promise<MessageBackup[]> {
    const { accountId } = this.state;
    const entries = accountId ? await phone.files.list(`${this._msgDumpDir(accountId)}/history`).catch(() => []) : [];
    return entries
      .filter(({ isFile, name }) => isFile && isBackup(MESSAGES_PREFIX, name))
      .map(({ name, path }) => ({ name, path, timestamp: timeInName(name) }))
      .sort(newestFirst);
  },

  async listContactBackups(): Promise<ContactBackup[]> {
    const { accountId } = this.state;
    const entries = accountId ? await phone.files.list(`${this._abDumpDir(accountId)}/history`).catch(() => []) : [];
    const found: ContactBackup[] = [];
    for (const { isFile, name, path } of entries) {
      if (!isFile || !isBackup(CONTACTS_PREFIX, name)) continue;
      try {
        const { timestamp, contacts } = await readContacts(path);
        const missing = contacts.filter((one) => one.uri && !this._contactExistsLocally(one));
        found.push({ path, name, timestamp, total: contacts.length, newCount: missing.length });
      } catch (error) {
        console.log('[ab] listContactBackups parse error', name, (error as Error).message);
      }
    }
    return found.sort(newestFirst);
  },

  async openImportContacts(): Promise<void> {
    const session = this._session;
    const importContactsBackups = await this.listContactBackups();
    if (session.lasts) this.setState({ importContactsBackups, showImportContactsModal: true });
  },

  async openRestoreMessages(): Promise<void> {
    const session = this._session;
    this._msgRestoreCache.clear();
    const restoreMessagesBackups = await this.listMessageBackups();
    if (session.lasts) this.setState({ restoreMessagesBackups, showRestoreMessagesModal: true });
  },

  _closeBackups(): void {
    this.setState({ showImportContactsModal: false, showRestoreMessagesModal: false });
  },

  /** A further address alone may be shared, as a family's number is, or have only a chat here. */
  _contactExistsLocally(entry: BackedUpContact): boolean {
    const { uri = '', uris } = entry;
    if (findUnrecognised(this, entry)) return false;
    const { normServerUri } = this._abRules;
    const isMain = (address: string): boolean =>
      this._holdersOf(address).some(
        (card) =>
          (card.localProperties?.named || isSame(card, entry)) && normServerUri(card.uri) === normServerUri(address),
      );
    return this._holdersOf(uri).length > 0 || texts(uris).some(isMain);
  },

  /** Through the server's address book, where it keeps one, so that all devices get them. */
  async importContactsFromBackup(path: string): Promise<RestoreResult> {
    const session = this._session;
    if (!this.state.accountId) return { ok: false, added: 0, error: 'No active account' };
    const added: Contact[] = [];
    try {
      const { contacts } = await readContacts(path);
      // Whoever has called or written from a number as it is dialled at home would be there twice.
      if (!this.state.addressBookServer) await this._completeAddresses();
      const wanted = contacts.filter((entry): entry is Restorable => !!entry.uri && !this._contactExistsLocally(entry));
      for (const entry of wanted) {
        // An earlier one may have had its address.
        const contact = this._contactExistsLocally(entry) ? null : await restoreContact(this, entry);
        if (!session.lasts) return { ok: false, added: added.length, error: SIGNED_OUT };
        if (contact) added.push(contact);
      }
      if (added.length > 0) await this.loadNuvraContacts('import-contacts', true);
      if (added.length > 0 && session.lasts) await this._abJoinGroups(added);
      const missing = wanted.filter((entry) => !this._contactExistsLocally(entry)).length;
      timestampedLog('[ab] [import] done — added', added.length, 'of', wanted.length, 'from', path);
      return restored(added.length, missing, 'contact');
    } catch (error) {
      console.log('[ab] importContactsFromBackup error', (error as Error).message);
      return { ok: false, added: added.length, error: (error as Error).message || 'Import failed' };
    }
  },

  async _localMessageIds(): Promise<Set<string>> {
    const { accountId } = this.state;
    if (!accountId) return new Set();
    const rows = rowsOf(await this.ExecuteQuery('select msg_id from messages where account = ?', [accountId]));
    return new Set(rows.map(({ msg_id }) => String(msg_id)));
  },

  /** Compares a backup with what is here, and remembers what is missing. */
  async loadMessageBackup(path: string): Promise<BackupPreview> {
    const session = this._session;
    try {
      const file = parseBackup(await phone.files.readText(path));
      if (!file) return { ok: false, error: 'Backup is not valid JSON.' };
      const account = textOrEmpty(file['account']) || this.state.accountId;
      const messages = listOf(file['messages']).map((entry) => recordOf(entry) as Row);
      const named = messages.filter(({ msg_id }) => msg_id);
      const known = await withIdsHere(this, named, account);
      const local = await this._localMessageIds();
      // How much of a voice message was heard is noted anew each time: older notes are not missing.
      const absent = known.filter(
        ({ msg_id, related_action }) => related_action !== 'consumed' && !local.has(String(msg_id)),
      );
      const missing = await withoutFormer(this, account, absent);
      const areMissing = new Set(missing);
      const isNew = (row: Row): boolean => areMissing.has(row);
      if (session.lasts) this._msgRestoreCache.set(path, missing);
      return {
        ok: true,
        total: messages.length,
        newCount: missing.length,
        timestamp: textOrEmpty(file['timestamp']) || timeInName(path.split('/').at(-1)!),
        account,
        contacts: conversationsOf(known, account, isNew),
      };
    } catch (error) {
      console.log('[restore] loadMessageBackup error', (error as Error).message);
      return { ok: false, error: (error as Error).message || 'Load failed' };
    }
  },

  async restoreMessagesFromBackup(path: string): Promise<RestoreResult> {
    const session = this._session;
    if (!this.state.accountId) return { ok: false, added: 0, error: 'No active account' };
    if (!this._msgRestoreCache.has(path)) {
      const preview = await this.loadMessageBackup(path);
      if (!preview.ok) return { ok: false, added: 0, error: preview.error };
    }
    const rows = this._msgRestoreCache.get(path) ?? [];
    let added = 0;
    for (const group of chunkArray(rows, RESTORED_AT_ONCE)) {
      added += await this._storeRows(group, null);
      if (!session.lasts) return { ok: false, added, error: SIGNED_OUT };
    }
    this._msgRestoreCache.delete(path);
    if (added) await this._showImported();
    timestampedLog('[restore] messages — added', added, 'of', rows.length, 'from', path);
    // Some may have come by another way meanwhile.
    const local = added < rows.length ? await this._localMessageIds() : null;
    const missing = local ? rows.filter(({ msg_id }) => !local.has(String(msg_id))).length : 0;
    return restored(added, missing, 'message');
  },

  /** Issued together, they cost one commit, and each still fails for itself. Answers how many are stored. */
  async _storeRows(rows: readonly Row[], origin: string | null): Promise<number> {
    const stored = await Promise.all(
      rows.map((row) =>
        this.importExportMessageRow(row, origin).catch((error: Error) => {
          console.log('[restore] insert error for', row['msg_id'], error.message);
          return false;
        }),
      ),
    );
    return stored.filter(Boolean).length;
  },
});

/**
 * Without what its writer has taken back, and without earlier versions of what the user has edited: the new one stands in
 * the same place. What the user has only deleted comes back.
 */
async function withoutFormer(root: Nuvra, author: string, rows: Row[]): Promise<Row[]> {
  const { accountId: account } = root.state;
  const ids = rows.map((row) => idThereOf(row, author));
  const isTakenBack = await root._removedAmong(account, 'taken back', ids);
  const placeOf = ({ timestamp, to_uri }: Row): string => `${String(timestamp)} ${String(to_uri)}`;
  const isOwnText = ({ content_type, direction, system }: Row): boolean =>
    direction === 'outgoing' && !system && String(content_type).startsWith('text/');
  const seconds = rows.filter(isOwnText).map(({ unix_timestamp }) => unix_timestamp);
  const present = await root.ExecuteQuery(
    `select timestamp, to_uri from json_each(?) as seconds
     cross join messages on account = ? and unix_timestamp = seconds.value
     where direction = 'outgoing' and system is not 1 and content_type like 'text/%'`,
    [JSON.stringify([...new Set(seconds)]), account],
  );
  const places = new Set(rowsOf(present).map(placeOf));
  return rows.filter(
    (row, index) => !isTakenBack(ids[index]!, String(row['from_uri'])) && !(isOwnText(row) && places.has(placeOf(row))),
  );
}

async function backUp(
  root: Nuvra,
  what: 'contact' | 'message',
  write: (account: string, timestamp: string) => Promise<{ path: string; count: number }>,
): Promise<BackupResult> {
  const { accountId } = root.state;
  if (!accountId) {
    root._showInfo(`Backup ${what}s`, 'No account is active.');
    return { ok: false, count: 0 };
  }
  try {
    const written = await write(accountId, new Date().toISOString());
    root._showInfo('Backup complete', `${counted(written.count, what)} backed up on this device.`);
    return { ok: true, ...written };
  } catch (error) {
    console.log(`[backup] ${what}s were not backed up`, (error as Error).message);
    root._showInfo('Backup failed', isNoSpace(error) ? NOT_ENOUGH_SPACE : (error as Error).message || 'Unknown error');
    return { ok: false, count: 0 };
  }
}

function parseBackup(text: string): Record<string, unknown> | null {
  try {
    return Object(JSON.parse(text)) as Record<string, unknown>;
  } catch {
    return null;
  }
}

async function readContacts(path: string): Promise<{ timestamp: string; contacts: BackedUpContact[] }> {
  const { timestamp, contacts } = Object(JSON.parse(await phone.files.readText(path))) as Record<string, unknown>;
  return {
    timestamp: typeof timestamp === 'string' ? timestamp : '',
    contacts: listOf(contacts).map(recordOf) as BackedUpContact[],
  };
}

const texts = (list: unknown): string[] =>
  Array.isArray(list) ? list.filter((one): one is string => typeof one === 'string' && one !== '') : [];

const isSame = ({ id, remote_id }: Contact, entry: BackedUpContact): boolean =>
  id === entry.contact_id || Boolean(remote_id && remote_id === entry.remote_id);

/**
 * Whoever wrote to a new phone is there before the backup, as a stranger or by the name they give themselves. The user had
 * named, known or blocked them. Of the very contact that was backed up, the user may have thought otherwise since.
 */
function findUnrecognised(root: Nuvra, entry: BackedUpContact): Contact | undefined {
  const { local_properties, tags, uri = '' } = entry;
  const { isStranger, named } = saidIn(local_properties);
  const isTold = !isStranger || texts(tags).includes('blocked');
  return root._holdersOf(uri).find((card) => {
    const { isStranger: isStrangerHere, named: isNamedHere } = card.localProperties ?? {};
    const isLeft =
      isSame(card, entry) || isNamedHere || isDeletedContact(card) || hasTag(card, 'blocked') || hasTag(card, 'test');
    // False since an earlier restore: the user may have thought otherwise after it. Writing to them takes the first mark away.
    const isNews = named || (isTold && (isStrangerHere ?? isNamedHere ?? true));
    return !isLeft && !isSameAddress(card.uri, root.state.accountId) && isNews;
  });
}

async function recognise(root: Nuvra, { id }: Contact, entry: Restorable): Promise<Contact | null> {
  const said = saidIn(entry.local_properties);
  const isName = said.named || !root._abNameIsEcho(entry.name ?? '', entry.uri);
  const change = ({ email, localProperties, name, organization, tags, uris }: Contact): ContactChange => ({
    name: (isName && entry.name) || name,
    uris: [...new Set([...uris, ...texts(entry.uris)])],
    organization: organization || entry.organization || '',
    email: email || entry.email || '',
    tags: [...new Set([...tags, ...without(texts(entry.tags), 'missed')])],
    localProperties: { ...localProperties, ...said, isStranger: said.isStranger && !!localProperties?.isStranger },
  });
  return (await root.changeContact(id, change, 'chat')) ? (root.contactIndex.get(id) ?? null) : null;
}

/** Null when neither the server nor the phone has taken them. */
async function restoreContact(root: Nuvra, entry: Restorable): Promise<Contact | null> {
  try {
    const here = findUnrecognised(root, entry);
    if (here) return await recognise(root, here, entry);
    const contact = root.newContact(entry.uri, entry.name || null, { organization: entry.organization ?? '' });
    if (!contact) return null;
    const localProperties = saidIn(entry.local_properties);
    Object.assign(contact, {
      uris: texts(entry.uris),
      email: entry.email || '',
      tags: texts(entry.tags),
      ...(entry.public_key ? { publicKey: entry.public_key } : {}),
      properties: propertiesIn(entry.properties),
      localProperties,
    } satisfies Partial<Contact>);
    if (!root.state.addressBookServer) await root._reviveAddressee(contact.uri); // or the graveyard would keep them
    const isTaken = await (root.state.addressBookServer
      ? root._abPutLocalContactToServer(contact)
      : root.saveNuvraContact(contact.uri, contact, localProperties.isStranger ? 'chat' : 'addContact'));
    return isTaken ? contact : null;
  } catch (error) {
    console.log('[ab] [import] error for', entry.uri, (error as Error).message);
    return null;
  }
}

/** What the user has said about somebody. Whether calls are answered by themselves is for each phone to say. */
function saidIn(written: unknown): Record<'caregiver' | 'isStranger' | 'named', boolean> {
  const { caregiver, isStranger, named } = propertiesIn(written);
  return { caregiver: caregiver === true, isStranger: isStranger === true, named: named === true };
}

/** Empty where the backup has none that can be read. */
function propertiesIn(written: unknown): Record<string, unknown> {
  try {
    return recordOf(typeof written === 'string' && written ? JSON.parse(written) : written);
  } catch {
    return {};
  }
}
