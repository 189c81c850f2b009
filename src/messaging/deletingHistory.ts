import { deletedCalls } from '../calls/history/deletedCalls';
import { exchangedWith } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isAnonymous } from '../foundation/addresses';
import { FILE, LOCATION } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { deletingOnFullPhone, isNoSpace } from '../foundation/noSpace';
import { IS_NO_OWED_END } from '../foundation/tables/messages';
import { deletedConversations } from '../sync/removalNotes';
import { deletedWith, type HistoryFilter, isInFilter, isWholeHistory, noticeOf } from './historyRules';

/** So many bubbles would go one after the other before the user's eyes. */
const CLOSE_CHAT_ABOVE = 10;

/** Deleting a conversation, or a part of it. */
export const deletingHistory = operations({
  /** On this phone alone, unless `remote` says otherwise. */
  async deleteMessages(address: string, remote = false, filter: HistoryFilter = {}): Promise<void> {
    const { deleteContact, selectedContact, wipe } = filter;
    if (wipe) return this.wipe_device();
    if (deleteContact && selectedContact) return this.softDeleteContacts([selectedContact.uri || address]);
    const known = selectedContact ? this.getAllContactUris(selectedContact) : [address];
    const addresses = [...known, ...known.flatMap((number) => dialledAtHome(this, number))];
    try {
      if (isWholeHistory(filter))
        await deletingOnFullPhone(
          () => deleteWholeHistory(this, addresses, remote),
          () => removeFilesWith(this, addresses),
        );
      else await deletePartOfHistory(this, address, addresses, remote, filter);
    } catch (error) {
      if (isNoSpace(error)) this._tellFullPhone();
      timestampedLog('[message] history of', address, 'not deleted:', (error as Error).message);
    }
  },
});

/** Telephone numbers are stored without their domain, and their folders may have it. */
const everyFormOf = (root: Nuvra, addresses: string[]): string[] => [
  ...new Set([...addresses, ...addresses.map(root._wireUri)]),
];

/** The server, the journal, and devices that start later may have texts with "+31612345678" under "0612345678". */
const dialledAtHome = (root: Nuvra, number: string): string[] =>
  [2, 3, 4]
    .map((codeEnd) => `0${number.slice(codeEnd)}`)
    .filter((form) => form !== number && root._abStoredUri(form) === number && !root.contactIndex.get(form));

async function removeFilesWith(root: Nuvra, addresses: string[]): Promise<void> {
  const { accountId } = root.state;
  for (const one of everyFormOf(root, addresses)) await root._removeContactFiles(accountId, one);
}

async function deleteWholeHistory(root: Nuvra, addresses: string[], remote: boolean): Promise<void> {
  const { accountId: account } = root.state;
  const session = root._session;
  const everyForm = everyFormOf(root, addresses);
  const exchanged = exchangedWith(account, everyForm);
  // What hasn't come yet is still to be read, and this phone's clock may be ahead: only what was here stays away.
  const here = await root.ExecuteQuery(`select msg_id from messages where ${exchanged.text}`, exchanged.values);
  const ids = rowsOf(here).map(({ msg_id }) => String(msg_id));
  await root._noteDeleted(account, ids, addresses[0]);
  const isFirstSync = root._neverInStep === account; // most of the conversation would come after its deletion
  // After a restart it no longer counts as the first. Until it is over, what is older than the account here is no news.
  const oldUntil = root._isInStep() ? 0 : (root._conversationRemoveFloor ?? 0);
  const known = Math.max(Number(root.state.lastSyncTimestamp), oldUntil);
  await deletedConversations.note(
    account,
    everyForm.map((one) => one.toLowerCase()),
    isFirstSync ? undefined : known,
  );
  if (remote)
    for (const one of addresses)
      if (!isAnonymous(one) && !root._abRules.isConferenceUri(one)) root.addJournal(one, 'removeConversation');
  await deletedCalls.note(
    account,
    everyForm.map((one) => one.toLowerCase()),
  );
  const files = await root.ExecuteQuery(
    `select msg_id from messages where ${exchanged.text} and content_type = '${FILE}'`,
    exchanged.values,
  );
  for (const { msg_id } of rowsOf(files)) root._stopTransfers(String(msg_id));
  await root._removeRecordingsOf(exchanged);
  await root.ExecuteQuery(`delete from messages where ${exchanged.text} and ${IS_NO_OWED_END}`, exchanged.values);
  await removeFilesWith(root, addresses);
  if (!session.lasts) return;
  root._locationEngine.stopSharesWith(everyForm);
  if (addresses.some(root._isOpenChat)) root._removeContactMessages(Object.keys(root.contactMessageIndex));
  await forgetConversation(root, addresses);
}

async function forgetConversation(root: Nuvra, addresses: string[]): Promise<void> {
  for (const contact of new Set(addresses.flatMap((one) => root.lookupContacts(one)))) {
    Object.assign(contact, { unread: [], lastMessage: null, lastMessageId: null });
    await root.saveNuvraContact(contact.uri, contact, 'messages-deleted');
  }
}

async function deletePartOfHistory(
  root: Nuvra,
  address: string,
  addresses: string[],
  remote: boolean,
  filter: HistoryFilter,
): Promise<void> {
  const exchanged = exchangedWith(root.state.accountId, addresses);
  const rows = rowsOf(
    await root.ExecuteQuery(
      `select msg_id, related_msg_id, content_type, metadata, direction, timestamp from messages
       where ${exchanged.text} and ifnull(deleted, 0) = 0 and ${IS_NO_OWED_END}`,
      exchanged.values,
    ),
  );
  const places = new Set(rows.filter((row) => row['content_type'] === LOCATION).map(({ msg_id }) => msg_id));
  const ids = [...new Set(rows.filter((row) => isInFilter(row, filter)).map((row) => deletedWith(row, places)))];
  const left = rows.length - ids.length;
  if (ids.length > CLOSE_CHAT_ABOVE || (ids.length > 0 && left === 0)) root.setState({ selectedContact: null });
  if (ids.length > 0 && !(await root._deleteForGood(ids, address, remote, 'user:delete-history'))) return;
  const notice = noticeOf(ids.length, left);
  if (notice) root.postSystemNotification(notice);
}
