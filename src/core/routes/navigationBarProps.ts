import type {
  AccountProps,
  BarOperations,
  BarProps,
  KeyProps,
  NavigationBarProps,
} from '../../screens/home/NavigationBarProps';
import type { Nuvra } from '../Nuvra';
import { operations } from '../operations';
import { preferencesProps } from './preferencesProps';
import { openMessages, shownDnd, shownPublicKey } from './shownValues';

const barProps = ({ _uiIsFolded, isLandscape, sharingAction, state }: Nuvra): BarProps => ({
  accountId: state.accountId,
  displayName: state.displayName,
  selectedContact: state.selectedContact,
  publicKey: shownPublicKey(state),
  messages: openMessages(state),
  connection: state.connection,
  registrationState: state.registrationState,
  registerErrorCode: state.registerErrorCode,
  call: state.currentCall ?? state.incomingCall,
  inCall: state.currentCall !== null || state.incomingCall !== null,
  callActive: state.currentCall?.state === 'established',
  localMedia: state.localMedia,
  systemMessage: state.navbarSystemMessage,
  isTablet: state.isTablet,
  isFolded: _uiIsFolded(),
  isLandscape,
  searchMessages: state.searchMessages,
  searchContacts: state.searchContacts,
  inviteContacts: state.inviteContacts,
  sharingAction,
  dnd: shownDnd(state),
  firstSyncPending: state.firstSyncPending,
  journalSyncActive: state.journalSyncActive,
  syncConversations: state.syncConversations,
  syncPercentage: state.syncPercentage,
  editContactRequest: state.editContactRequest,
  activeContactsFilter: state.activeContactsFilter,
  sessionButtons: state.sessionButtons,
  contentTypes: state.contentTypes,
  hasAutoAnswerContacts: state.hasAutoAnswerContacts,
  autoAnswerMode: Boolean(state.accountSetting['account']?.['autoAnswerMode']),
  rejectAnonymous: Boolean(state.accountSetting['privacy']?.['rejectAnonymous']),
  defaultConferenceDomain: state.defaultConferenceDomain,
});

const barOperations = (root: Nuvra): BarOperations => ({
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
  toggleAutoAnswerMode: root.toggleAutoAnswerMode,
  toggleFavorite: root.toggleFavorite,
  toggleBlocked: root.toggleBlocked,
  softDeleteContacts: root.softDeleteContacts,
  toggleRejectAnonymous: root.toggleRejectAnonymous,
  toggleCallMeMaybeModal: root.toggleCallMeMaybeModal,
  resumeTransfers: root.resumeTransfers,
  showLogs: root.showLogs,
});

const keyProps = (root: Nuvra): KeyProps => ({
  showExportPrivateKeyModal: root.state.showExportPrivateKeyModal,
  showExportPrivateKeyModalFunc: root.showExportPrivateKeyModal,
  hideExportPrivateKeyModalFunc: root.hideExportPrivateKeyModal,
  exportKey: root.exportPrivateKey,
  generateKeysFunc: root._replaceKeys,
  showImportModal: root.showImportPrivateKeyModal,
  showRestoreKeyModalFunc: root.showRestoreKeyModal,
  sendPublicKey: root.sendPublicKeyToUri,
});

const accountProps = (root: Nuvra): AccountProps => ({
  accountPasswords: root.state.accountPasswords,
  deleteAccountUrl: root.state.deleteAccountUrl,
  accountInfo: root.state.accountInfo,
  showPaymentInfoModal: root.state.showPaymentInfoModal,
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

export const barProperties = operations({
  _barProperties(): NavigationBarProps {
    return {
      ...barProps(this),
      ...barOperations(this),
      ...accountProps(this),
      ...keyProps(this),
      ...preferencesProps(this),
    };
  },

  _replaceKeys(): Promise<void> {
    return this.generateKeys(true);
  },

  _appBarMeasured(appBarHeight: number): void {
    if (appBarHeight !== this.state.appBarHeight) this.setState({ appBarHeight });
  },
});
