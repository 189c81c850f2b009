import { noContacts } from '../contacts/state';
import { operations } from '../core/operations';
import { setLogAccount, timestampedLog } from '../foundation/log';
import { firstKeysState } from '../keys/state';
import { firstSyncState } from '../sync/state';
import { nobodySignedIn } from './state';

export const loggingOut = operations({
  /** The account stays on the phone with its data and its password, and the connection stays open. */
  logout({ skipRoute = false }: { skipRoute?: boolean } = {}): void {
    if (this._isBeingDeleted) return;
    const { accountId } = this.state;
    this._snapshotLogoutState('logout()');
    this._leaveAccount();
    if (accountId) void this.saveSqlAccount(accountId, 0);
    setLogAccount();
    if (!skipRoute) {
      this._endSwitch();
      this.changeRoute('/login', 'user logout');
    }
  },

  /** What is stored of it stays as it is. */
  _leaveAccount(): void {
    this._stopSharingPlaces();
    this.resetState();
    this._signOffFromServer();
  },

  _stopSharingPlaces(): void {
    try {
      void this._locationEngine.stopAllSharesForLogout();
    } catch (error) {
      timestampedLog('[location] shares not stopped:', error);
    }
    void this._wipeLocationStateForLogout(this.state.accountId || null);
  },

  /** The server stops bringing calls and messages to this phone. */
  _signOffFromServer(): void {
    this._account?.unregister();
    this._dropAccount();
  },

  /** Nothing of the signed-in account is left in memory, and nothing goes on for it. */
  resetState(): void {
    this.signOut = true;
    this.signIn = false;
    this._leaveCalls();
    this._endSession();
    this.pushTokenSent = false;
    this.callKeeper?.setAvailable(false);
    this.contactIndex.clear();
    this.contactMessageIndex = {};
    this.initialChatUri = null;
    this._abForgetAccount();
    this._forgetKeys();
    this._forgetSynchronisation();
    this._forgetTextsUnderway();
    this._answerOpenQuestions();
    this._serverChoices += 1; // a server that is still looked for was to be this account's
    this._accountInfoFetchedThisSession = false;
    this._stopReconciliationTimer();
    this._stopRegistrationWatch();
    this._resetRegistrationRetry('logout');
    this.setState({
      ...nobodySignedIn(),
      ...noContacts(),
      ...firstKeysState(),
      ...firstSyncState(),
      missedCalls: [],
      myInvitedParties: {},
      // What came from another app may well wait for this sign-in.
      shareToContacts: this.state.sharedContent.length > 0,
      forwardContent: [],
      sourceContact: null,
      storageUsage: [],
      loading: null,
      status: null,
      NuvraServerDiscovery: false,
    });
  },

  /** The next sign-in reads its own place in the journal before it asks for more. */
  _forgetSynchronisation(): void {
    this.syncRequested = false;
    this._journalBulk = false;
    this._syncCursorHydratedFor = null;
    this._pendingRegisteredSync = false;
    this._pendingFirstJournalSync = null;
    this._storageBannerShown = false;
    this._failedSyncs = 0;
    this._renewingMessages = false;
    this._textsWithGaps.clear();
    this._chunkBuffers.clear();
  },

  _answerOpenQuestions(): void {
    try {
      this.state.avatarConflict?.resolve({});
    } catch {}
    this.setState({ avatarConflict: null });
  },

  _snapshotLogoutState(label: string): void {
    const { accountId, accountVerified, nuvraDomain, registrationState } = this.state;
    const { signIn, signOut } = this;
    console.log('[logout]', label, { accountId, accountVerified, nuvraDomain, registrationState, signIn, signOut });
  },
});
