import { removeForgottenCopies } from '../../calls/history/staleRecordings';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { jsonStore } from '../../foundation/jsonStore';
import { setLogAccount } from '../../foundation/log';
import { removeLogFiles } from '../../foundation/logFiles';
import { pathSegment } from '../../foundation/pathSegment';
import { phone } from '../../platform/phone';
import { withoutAccount } from '../accountMaps';
import { isStoredFor } from '../storedKeys';

/** The screens must have left the wiped data before they follow the state again. */
const FOLLOW_AFTER_WIPE_MS = 100;

/** Stored while data goes. Should the app be killed meanwhile, its next start does the rest. */
const UNDERWAY = 'deletionUnderway';

const RANDOM_NAME = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;

interface Deletion {
  account: string;
  isWipe: boolean;
}

/** Ends an account on this phone. At the server, and on other phones, it goes on. */
export const deletion = operations({
  async deleteAccount(): Promise<void> {
    const { accountId: account } = this.state;
    if (!account || this.unmounted) return console.log('deleteAccount: nobody is signed in');
    if (this._leavesForGood) return;
    const wish = { account, isWipe: false };
    await confirm(this, wish);
    if (this.unmounted) return; // gone already
    leaveForGood(this);
    const isDone = await deleteData(this, wish);
    const next = this.resetState();
    next.setState((state) => withoutAccount(account, state));
    next.changeRoute('/login', 'account deleted');
    if (!isDone) tellWhatIsLeft(next);
  },

  /** As well all that the phone has kept for every account, but not the other accounts themselves. */
  async wipe_device(): Promise<void> {
    if (this.wiping) return;
    this.wiping = true;
    const { accountId: account } = this.state;
    const wish = { account, isWipe: true };
    await confirm(this, wish);
    const present = this.app.nuvra; // the account may have been deleted meanwhile
    leaveForGood(present);
    const isDone = await deleteData(present, wish);
    const next = present.resetState();
    next.setState((state) => withoutAccount(account, state));
    await this._sleep(FOLLOW_AFTER_WIPE_MS);
    this.wiping = false;
    next._contactsChanged(); // nothing has followed the state meanwhile
    next.changeRoute('/login', 'user logout');
    if (!isDone) tellWhatIsLeft(next);
  },

  /** Before anybody signs in: the half of an account that was left would look like all of it. */
  async _finishDeletion(): Promise<void> {
    await attempt('what was left', async () => {
      const underway = await jsonStore.get<Deletion & { begun: string }>(UNDERWAY);
      if (!underway) return;
      const newer = 'select 1 from accounts where account = ? and last_active_timestamp > ?';
      const { rows } = await this.ExecuteQuery(newer, [underway.account, underway.begun]);
      // Whoever has signed in again since must not lose anything, should the note have stayed by mistake.
      if (rows.length > 0) await jsonStore.remove(UNDERWAY);
      else await deleteData(this, underway);
    });
  },

  async deleteMessagesSQL(account: string): Promise<void> {
    await deleteRows(this, 'messages', account);
    await deleteRows(this, 'removed_messages', account);
  },

  async deleteContactsSQL(account: string): Promise<void> {
    await this._contactTurns.settled();
    await deleteRows(this, 'contacts', account);
    await deleteRows(this, 'contacts_groups', account);
  },

  async deleteAccountsSQL(account: string): Promise<void> {
    await deleteRows(this, 'accounts', account);
    await this._abPurgeDumpDir(account);
  },
});

/** Others may still have to hear that the user's place is shared no longer. Whatever the user does meanwhile, the wish holds. */
async function confirm(root: Nuvra, wish: Deletion): Promise<void> {
  root._leavesForGood = true;
  const telling = root._stopSharingPlaces();
  if (!telling) return;
  void note(wish);
  await telling;
}

async function forgetJournalEntries(root: Nuvra, account: string): Promise<void> {
  const entries = Object.entries(root.outgoingJournalEntries);
  root.outgoingJournalEntries = Object.fromEntries(entries.filter(([, entry]) => entry.account !== account));
  await jsonStore.set('outgoingJournalEntries', root.outgoingJournalEntries);
}

async function deleteRows(
  root: Nuvra,
  table: 'accounts' | 'contacts' | 'contacts_groups' | 'messages' | 'removed_messages',
  account: string,
): Promise<void> {
  await attempt(table, async () => {
    const { rowsAffected } = await root.ExecuteQuery(`delete from ${table} where account = ?`, [account]);
    if (rowsAffected > 0) console.log('SQL deleted', rowsAffected, table);
  });
}

async function deleteLogs(account: string): Promise<void> {
  setLogAccount();
  for (const error of await removeLogFiles(account)) console.log('Not deleted:', error.message);
}

/** One thing that can't be deleted must not keep the others. */
async function attempt(what: string, remove: () => Promise<void>): Promise<void> {
  try {
    await remove();
  } catch (error) {
    console.log('Not deleted:', what, (error as Error).message);
  }
}

/** Nothing may come in while the data goes. Until all of it has, the user can't go on to another account. */
function leaveForGood(root: Nuvra): void {
  root._endSwitch();
  root._signOffFromServer();
  root._end();
  root.state = { ...root.state, accountId: '' }; // whatever is still being written has no author any more
}

function tellWhatIsLeft(root: Nuvra): void {
  root._showInfo('Not everything is deleted yet', 'The rest goes when the app is opened next.');
}

async function note({ account, isWipe }: Deletion): Promise<void> {
  const begun = JSON.stringify(new Date()); // as the stored accounts have their dates
  await jsonStore.set(UNDERWAY, { account, isWipe, begun }).catch((error: Error) => {
    console.log('Nothing would go on with the deletion after a restart:', error.message);
  });
}

/** Whether all of it has gone. What has not is still noted, for the next start. */
async function deleteData(root: Nuvra, wish: Deletion): Promise<boolean> {
  const { account, isWipe } = wish;
  await note(wish);
  await root._stagingTurns.settled(); // of this account, they would come back; of others, they must arrive
  await deleteAccountData(root, account);
  if (isWipe) {
    await attempt('conference files', () => phone.files.remove(`${phone.files.documents}/conference`));
    await attempt('contact pictures', () => root._avatarForget(null));
    await attempt('what was picked', removePickedFiles);
    root.configurations = {};
  }
  // On a full phone, the database has room for a deletion only now that the files have gone.
  if (!(await isGone(root, account))) await deleteAccountData(root, account);
  await attempt('what can still be read in the file of the database', async () => {
    await root.ExecuteQuery('vacuum');
    await root.ExecuteQuery('pragma wal_checkpoint(truncate)');
  });
  const isDone = await isGone(root, account);
  const keys = isWipe ? await phone.keyValue.keys() : [UNDERWAY];
  await attempt('stored values', () => phone.keyValue.removeMany(keys.filter((key) => isDone || key !== UNDERWAY)));
  if (!isDone) await note(wish); // there may have been no room for it before
  return isDone;
}

/** Older versions also left copies of documents that were sent, each in a folder with a random name. */
async function removePickedFiles(): Promise<void> {
  const { caches, documents } = phone.files;
  const copies = (await phone.files.list(documents)).filter(({ isFile, name }) => !isFile && RANDOM_NAME.test(name));
  for (const { path } of [...copies, ...(await phone.files.list(caches))])
    await attempt('a picked file', () => phone.files.remove(path));
}

async function isGone(root: Nuvra, account: string): Promise<boolean> {
  const tables = ['accounts', 'contacts', 'contacts_groups', 'messages'];
  const query = `${tables.map((table) => `select 1 from ${table} where account = ?1`).join(' union all ')} limit 1`;
  const hasNoRows = await root.ExecuteQuery(query, [account]).then(
    ({ rows }) => rows.length === 0,
    () => false,
  );
  return hasNoRows && !(await phone.files.exists(`${phone.files.documents}/${pathSegment(account)}`));
}

async function deleteAccountData(root: Nuvra, account: string): Promise<void> {
  await root.deleteMessagesSQL(account);
  await root.deleteContactsSQL(account);
  await root.deleteAccountsSQL(account);
  if (root._keyChosenFor === account) root._keyChosenFor = null;
  await attempt('unsent journal entries', () => forgetJournalEntries(root, account));
  await attempt('stored values', async () =>
    phone.keyValue.removeMany((await phone.keyValue.keys()).filter(isStoredFor(account))),
  );
  await attempt('files', () => phone.files.remove(`${phone.files.documents}/${pathSegment(account)}`));
  await attempt('copies for others', () => removeForgottenCopies(0));
  await attempt('contact pictures', () => root._avatarForget(account));
  await deleteLogs(account);
  root._appStates.forget(account);
  root._accountLoads += 1; // what is being read still holds the account
}
