import { toldName } from '../accounts/signingIn/registration';
import { waitsAwake } from '../calls/autoAnswer';
import { timestampedLog } from '../foundation/log';
import type { Nuvra } from './Nuvra';
import { operations } from './operations';
import type { AppState } from './state';

type When = (before: AppState, now: AppState, root: Nuvra) => boolean;
type Reaction = (root: Nuvra, before: AppState) => void;

const always: When = () => true;
const changed =
  (...fields: (keyof AppState)[]): When =>
  (before, now) =>
    fields.some((field) => before[field] !== now[field]);
/** The field has a new value, and not an empty one. */
const set =
  (field: keyof AppState): When =>
  (before, now) =>
    before[field] !== now[field] && Boolean(now[field]);
const ended =
  (field: keyof AppState): When =>
  (before, now) =>
    Boolean(before[field]) && !now[field];

/** What follows from a change of the state, whoever made it. They run in this order, each on its own condition. */
const reactions: readonly (readonly [When, Reaction])[] = [
  [always, (root) => root._avatarBindAccount()],
  [changed('allContacts', 'currentCall', 'incomingCall', 'outgoingCallUUID'), (root) => root._followCallContact()],
  [changed('localMedia', 'connection', 'registrationState'), (root) => root._callOfTwo?.proceed()],
  [ended('currentCall'), (root) => root.setNativeInConferenceFlag(false)],
  // Whoever signs out and in again is followed as well, even if both were drawn as one change.
  [(_before, { accountId }, root) => accountId !== root._accountFollowed, accountChanged],
  [changed('keyStatus'), (root) => void root.generateKeysIfNecessary()],
  [changed('allContacts'), (root) => root._contactsChanged()],
  [ended('hasAutoAnswerContacts'), nobodyAnsweredAutomatically],
  [(before, now) => waitsAwake(before) !== waitsAwake(now), (root) => root._stayAwake()],
  [changed('lastSyncId'), (root) => root._logSyncCursor()],
  [changed('addresBookLoaded'), phoneBookLoaded],
  [changed('contactsLoaded'), contactsLoaded],
  [changed('addressBookServer'), addressBookServerChanged],
  [set('selectedContact'), (root, before) => root._chatOpened(before)],
  [ended('selectedContact'), (root) => root._tellOpenChat()],
  [always, (root) => root._syncProximitySensor('componentDidUpdate')],
  [always, (root, before) => root._followProximity(before)],
  [changed('isFolded'), (root, before) => root._foldChanged(before)],
  [changed('audioOutputs', 'userChangedAudioDevice', 'isFolded'), (root) => root._outputsChanged()],
  [set('isFolded'), (root) => root._foldedDuringCall()],
  [changed('account', 'displayName'), tellOwnName],
  [set('wsUrl'), serverAddressChanged],
];

export const stateReactions = operations({
  /** A change that a reaction makes is drawn as well, and followed then. */
  _react(): void {
    const [before, now] = [this._followedState!, this.state];
    this._followedState = now;
    if (this.wiping) return;
    for (const [when, react] of reactions) {
      try {
        if (when(before, now, this)) react(this, before);
      } catch (error) {
        // Thrown on, it would take the whole screen down with it.
        timestampedLog('[app] a change was not followed:', error);
      }
    }
  },

  _contactsChanged(): void {
    this.anyContactHasAutoAnswer();
    this._hideFromBlocked();
    this.refreshNavigationItems();
    this.updateTotalUnread();
  },

  _logSyncCursor(): void {
    const { lastSyncId, lastSyncTimestamp } = this.state;
    const when = lastSyncTimestamp ? new Date(lastSyncTimestamp).toISOString() : '(none)';
    timestampedLog('[journal] lastSyncId did change', lastSyncId, '@', when);
  },
});

/** At a first sign-in it is only known once the address book is here. */
function tellOwnName({ state }: Nuvra, before: AppState): void {
  const { account, displayName } = state;
  const isChosen = before.displayName !== '' && before.displayName !== displayName;
  if (displayName && (isChosen || toldName(state))) account?.rename(displayName);
}

function nobodyAnsweredAutomatically(root: Nuvra): void {
  if (root.state.accountSetting['account']?.['autoAnswerMode']) root.toggleAutoAnswerMode();
}

function phoneBookLoaded(root: Nuvra): void {
  timestampedLog('[ab] [contacts] loaded');
  if (root.state.addresBookLoaded) root._abApplyPhotosToContacts();
}

function addressBookServerChanged(root: Nuvra, before: AppState): void {
  const { addressBookServer } = root.state;
  timestampedLog(`[ab] addressBookServer changed: ${before.addressBookServer} -> ${addressBookServer}`);
  if (addressBookServer) root._abMaybeRun('addressBookServerEnabled');
}

function accountChanged(root: Nuvra): void {
  const { accountId, conferenceSettings } = root.state;
  root._accountFollowed = accountId;
  void root.loadAccount();
  if (accountId) root.applySipBridgeDomain(conferenceSettings.sipBridge);
}

function contactsLoaded(root: Nuvra): void {
  timestampedLog('[contacts] loaded');
  void root.addChatContacts();
  void root.getDownloadTasks();
  void root.getStorageUsage();
  root._abMaybeRun('contactsLoaded');
}

function serverAddressChanged(root: Nuvra): void {
  const { accountId, accountVerified, connection, password, wsUrl } = root.state;
  if (connection && root._connectedUrl === wsUrl) return; // whoever changed it was in a hurry
  root.connectToNuvraServer(true, 'cdu-wsUrl');
  if (accountVerified && accountId) root.handleRegistration(accountId, password, 'wsUrl');
}
