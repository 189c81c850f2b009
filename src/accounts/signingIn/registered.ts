import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { timestampedLog } from '../../foundation/log';

const EXIT_REPORTS_AFTER_MS = 8000;
/** First the user gets to know what the notifications are for. */
const ASK_FOR_NOTIFICATIONS_AFTER_MS = 40_000;

/** What follows from a successful registration, each time. */
export const afterRegistration = operations({
  _registered(): void {
    const { accountId, password } = this.state;
    this._resetRegistrationRetry('registered');
    this._stopRegistrationWatch();
    this._endSwitch();
    this._abMaybeRun('registered');
    this._abRetrySoon();
    this._avatarRegistered();
    this._keyRegisteredAt ??= Date.now();
    void lookAfterKeys(this, accountId);
    this._logDisclaimerSummary();
    this._requestRegisteredJournalSync();
    this.replayJournal();
    this._locationEngine._loadAndResumeActiveShares();
    this._confirmOpenChat('registered');
    if (this.state.enrollment) addOwnContact(this, accountId);
    if (this.mustSendPublicKey) void this.sendPublicKey();
    this.postSystemNotification('Registered on server');
    this.setState({
      accountVerified: true,
      enrollment: false,
      registrationKeepalive: true,
      registrationState: 'registered',
      registerErrorCode: null,
      passwordChanged: false,
    });
    void this.saveSqlAccount(accountId, 1, password);
    this.updateLoading(null, 'registered');
    this.refreshAccountInfo().catch(() => undefined);
    this._refreshHistoryLater();
    planAfterRegistration(this, accountId);
    if (this.currentRoute === '/login') this.changeRoute('/ready', 'registered');
  },

  _logDisclaimerSummary(): void {
    const given = Object.entries(this.state.accountSetting['disclaimers'] ?? {}).filter(([, value]) => value === true);
    timestampedLog('[account] acknowledged disclaimers:', given.map(([name]) => name).join(', ') || '(none)');
  },
});

function planAfterRegistration(root: Nuvra, account: string): void {
  root._cancelNotificationsPrompt?.();
  root._cancelNotificationsPrompt = root._session.after(
    ASK_FOR_NOTIFICATIONS_AFTER_MS,
    () => void root.requestNotificationsPermission(),
  );
  root._session.after(EXIT_REPORTS_AFTER_MS, () => sendExitReports(root, account));
  root._redialOnceRegistered();
}

/** Once per run of the app. */
function sendExitReports(root: Nuvra, accountId: string): void {
  if (root._exitReportFlushed) return;
  root._exitReportFlushed = true;
  void root.flushExitReports({
    accountId,
    log: timestampedLog,
    dispatch: (report, subject) => root.requestSupportFromLogs(report, accountId, subject, { silent: true }),
  });
}

async function lookAfterKeys(root: Nuvra, account: string): Promise<void> {
  try {
    const store = root._keyStoreGet();
    // While the phone was away, another one may have left there what this one lacks.
    if (!store.known || !root.state.keys?.private) await store.fetch('registered');
    if (!store.known || !root._isSignedIn(account)) return;
    if (root._abHasServerData()) root._keyEscrowEnsure(account).catch(() => undefined);
    await root.generateKeysIfNecessary();
  } catch (error) {
    timestampedLog('[keys] not looked after at registration:', (error as Error).message);
  }
}

/** Whoever has just signed up is the first of their own contacts. */
function addOwnContact(root: Nuvra, account: string): void {
  if (root.lookupContact(account)) return;
  const contact = root.newContact(account, root.state.displayName, { src: 'enrollment' });
  if (contact) void root.saveNuvraContact(account, { ...contact, email: root.state.email }, 'enrollment');
}
