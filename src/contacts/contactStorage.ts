import { deletedCalls } from '../calls/history/deletedCalls';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { isPathSegment } from '../foundation/pathSegment';
import { IS_NO_OWED_END } from '../foundation/tables/messages';
import { phone } from '../platform/phone';
import { deletedConversations } from '../sync/removalNotes';
import type { Contact } from './contact';
import { exchangedWith, isSameAddress } from './conversationRows';

const IS_CHAT_MESSAGE = `ifnull(system, 0) = 0 and ifnull(call_id, '') = ''`;
const IS_VISIBLE = 'ifnull(deleted, 0) = 0';

/** What a contact's conversation takes on the phone, and removing it for good. */
export const contactStorage = operations({
  async _purgeContactStorage(contact: Contact): Promise<void> {
    const { accountId } = this.state;
    const addresses = this._addressesOfNobodyElse(contact);
    const time = new Date().toISOString();
    const names = addresses.map((address) => address.toLowerCase());
    await tryToPurge(deletedConversations.note(accountId, names));
    await tryToPurge(deletedCalls.note(accountId, names));
    for (const address of addresses) {
      const exchanged = exchangedWith(accountId, [address]);
      await tryToPurge(this._removeRecordingsOf(exchanged));
      await tryToPurge(
        this.ExecuteQuery(`delete from messages where ${exchanged.text} and ${IS_NO_OWED_END}`, exchanged.values),
      );
      await this._removeContactFiles(accountId, address);
      this._drafts.delete(address.toLowerCase());
    }
    const mark = `update contacts set storage_purged = ifnull(storage_purged, ?) where account = ? and contact_id = ?`;
    await tryToPurge(this.ExecuteQuery(mark, [time, accountId, contact.id]));
    contact.storagePurged ||= time;
    this._syncContactMessagesToLegacy();
  },

  async _removeContactFiles(account: string, address: string): Promise<void> {
    // An address comes from outside: it must not lead to another folder than its own.
    if (!isPathSegment(account) || !isPathSegment(address)) return;
    const folders = `${phone.files.documents}/${account}`;
    const files = isSameAddress(address, account)
      ? await filesOfNotes(this, account, `${folders}/${address}`)
      : [`${folders}/${address}`];
    for (const path of [...files, `${folders}/conference/${address}`])
      await phone.files.remove(path).catch(() => undefined);
    this._scheduleStorageRecompute();
  },

  /** 0 when nobody can tell. */
  async contactMessageCount(contact: Contact): Promise<number> {
    const count = await countMessages(this, [contact.uri, ...contact.uris], `${IS_CHAT_MESSAGE} and ${IS_VISIBLE}`);
    return count ?? 0;
  },

  /** Counts hidden messages too, as all of a deleted contact are. Null when nobody can tell. */
  async deletedContactsMessageCount(addresses: string[]): Promise<number | null> {
    const all = addresses.flatMap((address) => {
      const contact = this.lookupContact(address);
      return contact ? this.getAllContactUris(contact) : address;
    });
    return countMessages(this, all, IS_CHAT_MESSAGE);
  },

  async contactHasStoredMessages(address: string): Promise<boolean> {
    return Boolean(await countMessages(this, [address], IS_CHAT_MESSAGE)); // hidden ones may be shown again
  },
});

/** Among what the user has sent to themselves lie the recordings of calls, which belong to other conversations. */
async function filesOfNotes(root: Nuvra, account: string, folder: string): Promise<string[]> {
  const entries = await phone.files.list(folder).catch(() => []);
  const recordings = await root.ExecuteQuery(
    `select msg_id from messages
     where account = ? and msg_id in (select value from json_each(?)) and from_uri <> to_uri`,
    [account, JSON.stringify(entries.map(({ name }) => name))],
  );
  const kept = new Set(rowsOf(recordings).map(({ msg_id }) => msg_id));
  return entries.filter(({ name }) => !kept.has(name)).map(({ path }) => path);
}

async function tryToPurge(step: Promise<unknown>): Promise<void> {
  try {
    await step;
  } catch (error) {
    timestampedLog('[trash] a step of the purge failed:', error);
  }
}

async function countMessages(root: Nuvra, addresses: string[], condition: string): Promise<number | null> {
  const exchanged = exchangedWith(root.state.accountId, addresses.filter(Boolean), { ignoringCase: true });
  try {
    const query = `select count(*) as count from messages where ${exchanged.text} and ${condition}`;
    const [row] = rowsOf(await root.ExecuteQuery(query, exchanged.values));
    return Number(row?.['count']);
  } catch (error) {
    timestampedLog('[trash] messages not counted:', error);
    return null;
  }
}
