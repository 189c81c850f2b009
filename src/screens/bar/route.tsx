import type { ReactNode } from 'react';
import { textSetting } from '../../accounts/settings/settingRules';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { openMessages, shownDnd, shownPublicKey } from '../../core/shownValues';
import { APP_VERSION, USER_AGENT } from '../../foundation/deviceTexts';
import { lastAnswer } from '../../foundation/lastAnswer';
import { preferencesProps } from '../../preferences/preferencesProps';
import { NavigationBar } from './NavigationBar';

const barProps = ({ _uiIsFolded, callOnScreen, currentRoute, isLandscape, sharingAction, state }: Nuvra) => ({
  accountId: state.accountId,
  displayName: state.displayName,
  selectedContact: state.selectedContact,
  allContacts: state.allContacts,
  /** The open contact's, or the user's own. */
  publicKey: shownPublicKey(state),
  /** By address: the open chat's messages. */
  messages: openMessages(state),
  connection: state.connection,
  registrationState: state.registrationState,
  registerErrorCode: state.registerErrorCode,
  call: state.currentCall ?? state.incomingCall,
  inCall: state.currentCall !== null || state.incomingCall !== null,
  /** The user has left the screen of a call that they have placed or answered. */
  hasCallBehind: currentRoute === '/ready' && callOnScreen !== null,
  /** The call is established. */
  callActive: state.currentCall?.state === 'established',
  localMedia: state.localMedia,
  /** A notice that needs no answer. */
  systemMessage: state.navbarSystemMessage,
  isTablet: state.isTablet,
  isFolded: _uiIsFolded(),
  isLandscape,
  searchMessages: state.searchMessages,
  searchContacts: state.searchContacts,
  inviteContacts: state.inviteContacts,
  /** Something shared waits for its receivers. */
  sharingAction,
  dnd: shownDnd(state),
  firstSyncPending: state.firstSyncPending,
  journalSyncActive: state.journalSyncActive,
  syncConversations: state.syncConversations,
  syncPercentage: state.syncPercentage,
  /** Each new one opens the contact editor. */
  editContactRequest: state.editContactRequest,
  activeContactsFilter: state.activeContactsFilter,
  sessionButtons: state.sessionButtons,
  contentTypes: state.contentTypes,
  hasAutoAnswerContacts: state.hasAutoAnswerContacts,
  autoAnswerMode: Boolean(state.accountSetting['account']?.['autoAnswerMode']),
  rejectAnonymous: Boolean(state.accountSetting['privacy']?.['rejectAnonymous']),
  defaultConferenceDomain: state.defaultConferenceDomain,
});

const barOperations = (root: Nuvra) => ({
  onAppBarHeightChange: root._appBarMeasured,
  canSend: root.canSend,
  goBackFunc: root.goBackToHome,
  goBackToCallFunc: root.goBackToCall,
  toggleDnd: root.toggleDnd,
  toggleSearchMessages: root.toggleSearchMessages,
  toggleSearchContacts: root.toggleSearchContacts,
  startCall: root.callKeepStartCall,
  startConference: root.callKeepStartConference,
  showConferenceModalFunc: root.showConferenceModal,
  saveConference: root.saveConference,
  toggleAutoAnswerMode: root.toggleAutoAnswerMode,
  toggleFavorite: root.toggleFavorite,
  toggleBlocked: root.toggleBlocked,
  softDeleteContacts: root.softDeleteContacts,
  toggleRejectAnonymous: root.toggleRejectAnonymous,
  toggleCallMeMaybeModal: root.toggleCallMeMaybeModal,
  resumeTransfers: root.resumeTransfers,
  showLogs: root.showLogs,
});

const contactProps = (root: Nuvra) => ({
  /** Every tag that some contact carries. */
  existingGroups: root._existingGroups,
  organization: root.state.organization,
  email: root.state.email,
  defaultDomain: root.state.defaultDomain,
  readReceipts: Boolean(root.state.accountSetting['privacy']?.['readReceipts']),
  rejectNonContacts: Boolean(root.state.accountSetting['privacy']?.['rejectNonContacts']),
  myAccountPhoneNumber: textSetting(root.state.accountSetting, 'account', 'myPhoneNumber', root.state.myPhoneNumber),
  currentPassword: root.state.password,
  accountInfoError: root.state.accountInfoError,
  /** The server can be asked about the account. */
  accountInfoAvailable: Boolean(root.state.serverSettingsUrl),
  saveContactByUser: root.saveContactByUser,
  refreshAddressBook: root.refreshAddressBook,
  contactHasStoredMessages: root.contactHasStoredMessages,
  deletePublicKey: root.deletePublicKey,
  toggleReadReceipts: root.toggleReadReceipts,
  toggleRejectNonContacts: root.toggleRejectNonContacts,
  setMyAccountPhoneNumber: root.setMyAccountPhoneNumber,
  readDevicePhoneNumber: root.readDevicePhoneNumber,
  openPaymentInfoModalCredit: root._openCreditInfo,
  openSetCallerIdModal: root._openCallerIdForm,
  setServerCallerId: root.setServerCallerId,
  setServerEmail: root.setServerEmail,
  changeSipPassword: root.changeSipPassword,
});

const storageProps = (root: Nuvra) => ({
  filteredMessageIds: root.state.filteredMessageIds,
  transferedFiles: root.state.transferedFiles,
  transferedFilesSizes: root.state.transferedFilesSizes,
  getTransferedFiles: root.getTransferedFiles,
  deleteMessages: root.deleteMessages,
  deleteFiles: root.deleteFiles,
  loadFreeSpaceInventory: root.loadFreeSpaceInventory,
  freeUpSpace: root.freeUpSpace,
  refetchMessages: root.refetchMessages,
  backupContacts: root.backupContacts,
  backupMessages: root.backupMessages,
  openImportContacts: root.openImportContacts,
  openRestoreMessages: root.openRestoreMessages,
  userAgent: USER_AGENT,
  exportSource: root._exportSource,
  announceDataExport: root.announceDataExport,
  beginDnd: root.beginDnd,
  endDnd: root.endDnd,
});

const keyProps = (root: Nuvra) => ({
  showExportPrivateKeyModal: root.state.showExportPrivateKeyModal,
  showExportPrivateKeyModalFunc: root.showExportPrivateKeyModal,
  hideExportPrivateKeyModalFunc: root.hideExportPrivateKeyModal,
  exportKey: root.exportPrivateKey,
  /** Another pair takes the place of the present one. */
  generateKeysFunc: root._replaceKeys,
  showImportModal: root.showImportPrivateKeyModal,
  showRestoreKeyModalFunc: root.showRestoreKeyModal,
  sendPublicKey: root.sendPublicKeyToUri,
});

const autoDialerOf = lastAnswer(
  (
    uri: string | null,
    redialSeconds: number | null,
    hangupSeconds: number | null,
    audio: boolean | null,
    video: boolean | null,
  ) => ({ uri, redialSeconds, hangupSeconds, audio, video }),
);

const autoDialerProps = ({ startAutoDialer, state, toggleAutoDialer }: Nuvra) => ({
  /** Whom it calls, or null, and how it was set last. */
  autoDialer: autoDialerOf(
    state.autoDialerUri,
    state.autoDialerRedialSeconds,
    state.autoDialerHangupSeconds,
    state.autoDialerAudio,
    state.autoDialerVideo,
  ),
  startAutoDialer,
  toggleAutoDialer,
});

const accountProps = (root: Nuvra) => ({
  accountPasswords: root.state.accountPasswords,
  deleteAccountUrl: root.state.deleteAccountUrl,
  accountInfo: root.state.accountInfo,
  showPaymentInfoModal: root.state.showPaymentInfoModal,
  /** "donate" or "credit". */
  paymentInfoReason: root.state.paymentInfoReason,
  paymentAccounts: root.state.pstnPaymentAccounts,
  logout: root.logout,
  switchAccount: root.switchAccount,
  togglePaymentInfoModal: root.togglePaymentInfoModal,
  refreshAccountInfo: root._refreshAccountInfoNow,
  requestServerDeleteAccount: root.requestServerDeleteAccount,
  abortServerDeleteAccount: root.abortServerDeleteAccount,
  deleteAccount: root.deleteAccount,
});

const locationBarProps = ({ _locationEngine, _simulator, state }: Nuvra) => ({
  shareRows: state.shareRows,
  locationEngine: _locationEngine,
  simulator: _simulator,
});

const reachingProps = (root: Nuvra) => ({
  currentVersion: APP_VERSION,
  showCallMeMaybeModal: root.state.showCallMeMaybeModal,
  publicUrl: root.state.publicUrl,
  linkSettings: root._roomLinkSettings,
  temporaryCallLinks: root.state.temporaryCallLinks,
  hideCallMeMaybeModal: root.hideCallMeMaybeModal,
  callLinks: root.callLinks,
  postSystemNotification: root.postSystemNotification,
});

export const barProperties = (root: Nuvra) => ({
  ...barProps(root),
  ...barOperations(root),
  ...accountProps(root),
  ...autoDialerProps(root),
  ...contactProps(root),
  ...keyProps(root),
  ...locationBarProps(root),
  ...preferencesProps(root),
  ...reachingProps(root),
  ...storageProps(root),
});
export type NavigationBarProps = ReturnType<typeof barProperties>;
/** What the bar and its menus show. */
export type BarProps = ReturnType<typeof barProps>;
/** What the user shares of their place, and who looks after it. */
export type BarLocation = ReturnType<typeof locationBarProps>;

export const barRoute = operations({
  _drawBar(): ReactNode {
    return <NavigationBar ref={this.navigationBarRef} {...barProperties(this)} />;
  },

  _existingGroups(): string[] {
    const tags = this.state.allContacts.flatMap((contact) => contact.tags.map((tag) => tag.trim()));
    return [...new Set(tags)].filter(Boolean);
  },

  _appBarMeasured(appBarHeight: number): void {
    if (appBarHeight !== this.state.appBarHeight) this.setState({ appBarHeight });
  },
});
