import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { setLogAccount } from '../foundation/log';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import { accountMaps, serversOf, type StoredAccount } from './accountMaps';

/** Time for the home screen to show. */
const REGISTER_AFTER_MS = 10;

const INVALID_ACCOUNTS = `ifnull(account, '') = '' or account like 'sip:%'`;
const LATEST_ACTIVE = 'select account from accounts where active = 1 order by last_active_timestamp desc limit 1';

/** The accounts that were used on this phone. One of them at most is active: it signs in by itself. */
export const storedAccounts = operations({
  async loadAccounts(): Promise<void> {
    const attempt = this._signInTry;
    const load = ++this._accountLoads;
    let stored: StoredAccount[];
    try {
      stored = await readStoredAccounts(this);
    } catch (error) {
      console.log('SQL loadAccounts error:', (error as Error).message);
      return;
    }
    if (load !== this._accountLoads || this.unmounted) return;

    const active = stored.find(({ isActive, password }) => isActive && password);
    // Whoever signed in or out since the accounts were read has decided already.
    if (attempt.lasts) await followActiveAccount(this, active);
    this.setState(accountMaps(stored));
    if (!active || this.signOut) return;
    void this.loadNuvraContacts('loadAccounts');
    void this._dumpDeletedContacts();
    void this.refreshGraveyardCount();
  },

  /** A stored account takes its place at once, whether or not the server can be reached. */
  async _signInStored(account: string): Promise<void> {
    const attempt = this._beginSignIn(account);
    this.signIn = true;
    await this._accountTurns.take('accounts', () =>
      this.ExecuteQuery(
        `update accounts set active = (account = ?1),
           last_active_timestamp = iif(account = ?1, ?2, last_active_timestamp)`,
        [account, JSON.stringify(new Date())],
      ),
    );
    if (attempt.lasts) await this.loadAccounts();
  },

  /** Makes the account the active one, or leaves none active. A password is stored only with an active account. */
  async saveSqlAccount(account: string, active: 0 | 1, password = ''): Promise<void> {
    if (!account) return console.log('saveSqlAccount: no account');
    try {
      const [added] = await Promise.all([
        this.ExecuteQuery('insert or ignore into accounts (account) values (?)', [account]),
        this.updateSqlAccount(account, active, password),
      ]);
      if (added.rowsAffected === 0) return;
      await this._storeFirstSettings(account);
      await this.loadAccount();
    } catch (error) {
      console.log('SQL saveSqlAccount error:', (error as Error).message);
    }
  },

  /** The same for an account that is stored already; another one is not added. */
  updateSqlAccount(account: string, active: 0 | 1, password = ''): Promise<void> {
    const server = this.state.nuvraDomain;
    return this._accountTurns.take('accounts', async () => {
      try {
        await (active
          ? activate(this, { account, password, server })
          : this.ExecuteQuery('update accounts set active = 0'));
        void this.app.nuvra.loadAccounts();
      } catch (error) {
        console.log('SQL updateSqlAccount error:', (error as Error).message);
      }
    });
  },
});

async function readStoredAccounts(root: Nuvra): Promise<StoredAccount[]> {
  const [, , stored] = await Promise.all([
    root.ExecuteQuery(`delete from accounts where ${INVALID_ACCOUNTS}`),
    root.ExecuteQuery(`update accounts set active = 0 where active = 1 and account <> (${LATEST_ACTIVE})`),
    root.ExecuteQuery('select account, password, server, active from accounts order by last_active_timestamp desc'),
  ]);
  return Promise.all(rowsOf(stored).map(readStoredAccount));
}

/** Whoever changes accounts is there already. */
function showHome(root: Nuvra): void {
  if (root.currentRoute !== '/ready') root.changeRoute('/ready', 'start_up');
}

/** Only here, after a registration, is it known which server the account has. */
async function activate(root: Nuvra, { account, password, server }: Omit<StoredAccount, 'isActive'>): Promise<void> {
  const hidden = await phone.secrets.protect(password);
  await Promise.all([
    root.ExecuteQuery('update accounts set active = 0 where account <> ?', [account]),
    root.ExecuteQuery(
      'update accounts set active = 1, password = ?, server = ?, last_active_timestamp = ? where account = ?',
      [hidden, server, JSON.stringify(new Date()), account],
    ),
  ]);
}

async function readStoredAccount(row: Row): Promise<StoredAccount> {
  const account = String(row['account']);
  const isActive = Number(row['active']) === 1;
  const password = await phone.secrets.reveal(String(row['password'] ?? '')).catch((error: Error) => {
    console.log('The stored password is unreadable:', error.message);
    return '';
  });
  if (isActive && !password) console.log('Auto login skipped: stored password is empty for', account);
  return { account, password, server: String(row['server'] ?? ''), isActive };
}

async function followActiveAccount(root: Nuvra, active: StoredAccount | undefined): Promise<void> {
  if (!active) {
    root._pendingHeadsetRedial = 0; // it has started the app, for nobody
    const isOnTheWayIn = root._switchInProgress || root.state.accountId !== ''; // stored only once it is registered
    if (!isOnTheWayIn) root.changeRoute('/login', 'start_up');
  } else if (active.account !== root.state.accountId && !root.signOut) await signInByItself(root, active);
}

async function signInByItself(root: Nuvra, { account, password, server }: StoredAccount): Promise<void> {
  root._beginSignIn(account);
  setLogAccount(account);
  const domains = serversOf(account, server);
  if (domains[0] && !root._isServedHere(domains[0])) {
    showHome(root);
    void root._signInElsewhere(domains, { accountId: account, password, accountVerified: true }, 'loadAccounts');
    return;
  }
  root.setState({ accountId: account, password, accountVerified: true });
  // Before the home screen, which would be drawn by day first and then again by night.
  await root._applyAccountSettings(account);
  if (!root._isSignedIn(account)) return;
  showHome(root);
  root._signInTry.after(REGISTER_AFTER_MS, () => root.handleRegistration(account, password, 'loadAccounts'));
}
