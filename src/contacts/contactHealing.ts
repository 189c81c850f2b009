import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { domainOf } from '../foundation/addressParts';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { shortAddress } from '../foundation/phoneNumbers';
import { titleCase } from '../foundation/texts';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import type { AddressMove } from './addressMoves';
import { type Completed, completedRow, splitUris } from './addressForms';
import type { Contact } from './contact';
import { withChanges } from './contactLists';
import { isDeletedContact } from './deletionMarks';
import { listsOf } from './loadRules';

type Repaired = Pick<Contact, 'name' | 'uri'> & { uris?: string };

/** The log is read by people: what happens at the start should stand there first. */
const DUMP_AFTER_MS = 2000;

/** Repairs what older versions have stored, once in each run and account. */
export const contactHealing = operations({
  /** When the server's address book is settled, so that both don't change the same contacts. */
  async healContactStore(edge = 'startup'): Promise<void> {
    const { accountId, addressBookServer } = this.state;
    const session = this._session;
    if (!accountId) return;
    if (this._abHealedAccounts.has(accountId))
      return timestampedLog('[ab] [lifecycle] healed already in this run:', edge);
    if (addressBookServer && !this._abServerFetched)
      return timestampedLog('[ab] [lifecycle] heal deferred, the server addressbook is not here yet:', edge);
    this._abHealedAccounts.add(accountId);
    const start = Date.now();
    const steps: (() => Promise<void>)[] = [
      this._abMigrateStoreToCanonical,
      this._repairMovedFilePaths,
      this._completeAddresses,
      this._abRepairAddressNames,
      this._abAdoptPhonebookNames,
    ];
    for (const step of steps) {
      if (!session.lasts) return;
      await step().catch((error) => timestampedLog('[ab] [lifecycle] a step of the heal failed:', error));
    }
    timestampedLog('[ab] [lifecycle] heal finished in', Date.now() - start, 'ms', edge);
    this._avatarPhonebookChanged();
    this.owned.after(DUMP_AFTER_MS, () => void this._abDumpContactStore('post-heal'));
  },

  /** User names without a domain, and telephone numbers in other forms than the stored one, further ones too. */
  async _completeAddresses(): Promise<void> {
    const { accountId, defaultDomain } = this.state;
    const session = this._session;
    const domain = defaultDomain || domainOf(accountId);
    const completed = (row: Row): Completed | null => completedRow(row, this._abStoredUri, domain);
    const incomplete = async (): Promise<Row[]> => {
      const query = `select contact_id, uri, uris, name from contacts
        where account = ? and uri != '' and ifnull(deleted, 0) = 0
          and (instr(uri, '@') = 0 or substr(uri, 1, 1) in ('0', '+') or (uris != uri and (instr(uris, '0') or instr(uris, '+'))))`;
      return rowsOf(await this.ExecuteQuery(query, [accountId])).filter((row) => row['uri'] !== accountId);
    };
    let rows = await incomplete();
    const twins = rows.flatMap((row) => [twinsOf(this, row, completed(row)?.uri)].filter((both) => both !== null));
    for (const both of twins) {
      const [addresses, known] = [both.map(({ uri }) => uri), both.find((one) => !isOnlyNumber(this, one))];
      await this.mergeContacts(addresses, known?.id);
    }
    if (!session.lasts) return;
    if (twins.length > 0) rows = await incomplete();
    const moves = rows.flatMap((row): AddressMove[] => {
      const moved = completed(row);
      const former = [String(row['uri']), ...splitUris(row)];
      return moved ? former.map((address): AddressMove => [address, movedTo(this, address, row, moved)]) : [];
    });
    const taken = await this.ExecuteQuery(
      `select uri from contacts
        where account = ? and uri in (select value from json_each(?)) and ifnull(deleted, 0) = 0`,
      [accountId, JSON.stringify(moves.map(([, uri]) => uri))],
    );
    const held = new Set(rowsOf(taken).map((row) => row['uri']));
    // Where somebody else has the new address, a contact stays as it is, with all its conversations.
    const staying = rows.filter((row) => {
      const uri = completed(row)?.uri;
      return uri && uri !== row['uri'] && held.has(uri);
    });
    const keptBy = (row: Row): string[] => this.getAllContactUris({ uri: String(row['uri']), uris: splitUris(row) });
    const kept = new Set(staying.flatMap(keptBy));
    const conversations = new Map([...moves, ...(await nationalNumbers(this, accountId))]);
    conversations.delete(accountId); // which may be a number, too, and is on one side of every row
    // First, so that no contact ever stands without its conversation.
    await this._moveConversations(
      accountId,
      [...conversations].filter(([address, uri]) => address && uri !== address && !kept.has(address)),
    );
    await changeRows(this, rows, completed);
  },

  /** A name that is a whole address becomes its user part. */
  async _abRepairAddressNames(): Promise<void> {
    const query = `select contact_id, uri, name from contacts
      where account = ? and instr(name, '@') > 0 and instr(uri, '@') > 0`;
    const { normalizeUri } = this._abRules;
    await changeRows(this, rowsOf(await this.ExecuteQuery(query, [this.state.accountId])), (row) => {
      const [uri, name] = [String(row['uri']), String(row['name'])];
      const repaired = titleCase(shortAddress(uri));
      const repeatsAddress = normalizeUri(name) === normalizeUri(uri);
      return repeatsAddress && repaired && repaired !== name ? { uri, name: repaired } : null;
    });
  },

  /** Never asks for the permission: the user's first search does. */
  async _abAdoptPhonebookNames(): Promise<void> {
    if (this.state.abPermissionDenied) return timestampedLog('[ab] no names from the phone book: refused');
    if (!this._abPhonebookRead) {
      if ((await phone.phoneBook.permission()) !== 'authorized')
        return timestampedLog('[ab] no names from the phone book: not allowed yet');
      await this.getABContacts();
    }
    this._abApplyPhotosToContacts();
  },
});

/** Also with the domain that the server gives them, and where older versions have left texts when they merged a contact. */
async function nationalNumbers(root: Nuvra, account: string): Promise<AddressMove[]> {
  const peers = await root.ExecuteQuery(
    `select from_uri as uri from messages where account = ?1 and from_uri >= '0' and from_uri < '1'
      union select to_uri from messages where account = ?1 and from_uri = ?1 and to_uri >= '0' and to_uri < '1'`,
    [account],
  );
  const numbers = rowsOf(peers).map(({ uri }) => String(uri));
  const moves = numbers.map((address): AddressMove => [address, root._abStoredUri(address)]);
  return moves.filter(([, stored]) => stored.startsWith('+')); // without a country only the domain would go, and receipts need it
}

const movedTo = (root: Nuvra, address: string, row: Row, { uri }: Completed): string => {
  if (address === row['uri']) return uri;
  return root._abRules.isPhoneNumber(address) ? root._abStoredUri(address) : address;
};

/** Who has the same number in its one form already, if one of the two is known by the number alone. Else the user decides. */
function twinsOf(root: Nuvra, row: Row, address = ''): Contact[] | null {
  const [contact, twin] = [root.contactIndex.get(String(row['contact_id'])), root.contactIndex.get(address)];
  if (address === row['uri'] || twin?.uri !== address || !contact || !root._abRules.isPhoneNumber(address)) return null;
  const both = [contact, twin];
  return both.some((one) => isOnlyNumber(root, one)) && !both.some(isDeletedContact) ? both : null;
}

/** The user has said nothing about them that a merge would lose. What the phone book lends, it lends again. */
const isOnlyNumber = (root: Nuvra, { email, localProperties, name, organization, uri }: Contact): boolean =>
  (root._abNameIsEcho(name, uri) || (!localProperties?.named && name === root._abNameForContact(uri))) &&
  ![email, organization, localProperties?.autoanswer, localProperties?.caregiver].some(Boolean);

/** On disk, then in memory: all at once, since whoever was found by messages alone is named by the address. */
async function changeRows(root: Nuvra, rows: Row[], repairedBy: (row: Row) => Repaired | null): Promise<void> {
  const changes = new Map<string, Partial<Contact>>();
  const change = async (row: Row): Promise<void> => {
    const repaired = repairedBy(row);
    if (!repaired || !(await changeRow(root, row, repaired))) return;
    const { uris, ...shown } = repaired;
    changes.set(String(row['contact_id']), { ...shown, ...(uris !== undefined && { uris: splitUris({ uris }) }) });
  };
  await Promise.all(rows.map(change));
  if (changes.size === 0) return;
  root.setState((state) => {
    const allContacts = withChanges(state.allContacts, changes);
    return { allContacts, ...listsOf(allContacts) }; // who is blocked stays out of the list by the new address
  });
}

/** Another contact at the address stays, and so does this one. */
async function changeRow(root: Nuvra, row: Row, { name, uri, uris }: Repaired): Promise<boolean> {
  try {
    const { rowsAffected } = await root.ExecuteQuery(
      `update contacts set uri = ?1, name = ?2, uris = ifnull(?5, uris) where account = ?3 and contact_id = ?4 and (uri = ?1 or not exists (
        select 1 from contacts where account = ?3 and contact_id != ?4 and uri = ?1 and ifnull(deleted, 0) = 0))`,
      [uri, name, root.state.accountId, row['contact_id']!, uris ?? null],
    );
    if (rowsAffected > 0) return true;
    timestampedLog('[ab]', row['uri'], 'stays: another contact is at', uri, '— to be merged by hand');
  } catch (error) {
    timestampedLog('[ab]', row['uri'], 'not repaired:', error);
  }
  return false;
}
