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
    void this._lookAfterKeys(accountId);
    this._logDisclaimerSummary();
    this._requestRegisteredJournalSync();
    this.replayJournal();
    this._locationEngine._loadAndResumeActiveShares();
    this._confirmOpenChat('registered');
    if (this.state.enrollment) this._addOwnContact(accountId);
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
    this._planAfterRegistration(accountId);
    if (this.currentRoute === '/login') this.changeRoute('/ready', 'registered');
  },

  _planAfterRegistration(account: string): void {
    this._cancelNotificationsPrompt?.();
    this._cancelNotificationsPrompt = this._session.after(
      ASK_FOR_NOTIFICATIONS_AFTER_MS,
      () => void this.requestNotificationsPermission(),
    );
    this._session.after(EXIT_REPORTS_AFTER_MS, () => this._sendExitReports(account));
    this._redialOnceRegistered();
  },

  /** Once per run of the app. */
  _sendExitReports(accountId: string): void {
    if (this._exitReportFlushed) return;
    this._exitReportFlushed = true;
    void this.flushExitReports({
      accountId,
      log: timestampedLog,
      dispatch: (report, subject) => this.requestSupportFromLogs(report, accountId, subject, { silent: true }),
    });
  },

  async _lookAfterKeys(account: string): Promise<void> {
    try {
      const store = this._keyStoreGet();
      // While the phone was away, another one may have left there what this one lacks.
      if (!store.known || !this.state.keys?.private) await store.fetch('registered');
      if (!store.known || !this._isSignedIn(account)) return;
      if (this._abHasServerData()) this._keyEscrowEnsure(account).catch(() => undefined);
      await this.generateKeysIfNecessary();
    } catch (error) {
      timestampedLog('[keys] not looked after at registration:', (error as Error).message);
    }
  },

  _logDisclaimerSummary(): void {
    const given = Object.entries(this.state.accountSetting['disclaimers'] ?? {}).filter(([, value]) => value === true);
    timestampedLog('[account] acknowledged disclaimers:', given.map(([name]) => name).join(', ') || '(none)');
  },

  /** Whoever has just signed up is the first of their own contacts. */
  _addOwnContact(account: string): void {
    if (this.lookupContact(account)) return;
    const contact = this.newContact(account, this.state.displayName, { src: 'enrollment' });
    if (contact) void this.saveNuvraContact(account, { ...contact, email: this.state.email }, 'enrollment');
  },
});
