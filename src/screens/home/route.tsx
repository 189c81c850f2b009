import type { ServerAccountInfo } from '../../accounts/signingIn/serverConfiguration';
import type { ContactListOperations, ContactListProps, ContactPickingProps } from '../contacts/ContactsListBoxProps';
import { isDeletedMode } from './homeCategories';
import type { HomeOperations, HomeState, ReadyBoxProps, SessionButtons } from './ReadyBoxProps';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import {
  callRecordOperations,
  conversationOperations,
  conversationProps,
  fileOperations,
  locationProps,
  screenProps,
} from '../chat/route';
import { openMessages, shownDnd } from '../../core/shownValues';

const contactListProps = ({ state }: Nuvra): ContactListProps => ({
  allContacts: state.allContacts,
  graveyardContacts: state.graveyardContacts,
  favoriteUris: state.favoriteUris,
  blockedUris: state.blockedUris,
  defaultConferenceDomain: state.defaultConferenceDomain,
  myInvitedParties: state.myInvitedParties,
  messages: openMessages(state),
});

const contactPickingProps = ({ state }: Nuvra): ContactPickingProps => ({
  shareToContacts: state.shareToContacts,
  contactSelectMode: state.contactSelectMode,
  selectedContacts: state.selectedContacts,
  mergeKeeperId: state.mergeKeeperId,
  sourceContact: state.sourceContact,
});

const contactListOperations = (root: Nuvra): ContactListOperations => ({
  newContactFunc: root.newSyntheticContact,
  refreshAccountInfo: root._refreshAccountInfoNow,
  toggleBlocked: root.toggleBlocked,
  reviveContact: root._reviveContact,
  editDeletedContact: root.editDeletedContact,
  blockDeletedContact: root.blockDeletedContact,
  hardDeleteContacts: root.hardDeleteContacts,
  deletedContactsMessageCount: root.deletedContactsMessageCount,
  contactHasStoredMessages: root.contactHasStoredMessages,
  ejectContact: root.ejectContact,
});

const homeState = ({ _keptMemos, _uiIsFolded, currentRoute, state }: Nuvra): HomeState => ({
  keptMemos: _keptMemos,
  isFolded: _uiIsFolded(),
  keyboardVisible: state.keyboardVisible,
  conferenceConnecting: currentRoute === '/conference' && state.audioConfConnecting,
  keyStatus: state.keyStatus,
  keyEscrowChecked: state.keyEscrowChecked,
  generatingKey: state.generatingKey,
  showImportPrivateKeyModal: state.showImportPrivateKeyModal,
  autoAnswerMode: Boolean(state.accountSetting['account']?.['autoAnswerMode']),
  hasAutoAnswerContacts: state.hasAutoAnswerContacts,
  appDnd: shownDnd(state),
  contactsSyncing: state.contactsSyncing,
  missedCalls: state.missedCalls,
  addressBookContacts: state.contacts,
  graveyardCount: state.graveyardCount,
  gotoDeletedSignal: state.gotoDeletedSignal,
  searchContacts: state.searchContacts,
  abPermissionDenied: state.abPermissionDenied,
  dialUriSignal: state.externalDialUri,
  showQRCodeScanner: state.showQRCodeScanner,
  historyFilter: state.historyFilter,
  navigationItems: state.navigationItems,
  showConferenceModal: state.showConferenceModal,
  remoteConferenceRoom: state.remoteConferenceRoom,
  remoteConferenceDomain: state.remoteConferenceDomain,
  chatReactionMode: state.chatReactionMode,
  sharedContent: state.sharedContent,
  resizeContent: state.resizeContent,
  storageUpToDate: state.storageUpToDateBanner,
  contactIsSharing: state.contactIsSharing,
});

const homeOperations = (root: Nuvra): HomeOperations => ({
  startCall: root.callKeepStartCall,
  startConference: root.callKeepStartConference,
  showConferenceModalFunc: root.showConferenceModal,
  hideConferenceModalFunc: root.hideConferenceModal,
  cancelConnectingConference: root._cancelConnectingConference,
  invitePickedContacts: root.invitePickedContacts,
  finishInvite: root.finishInviteToConference,
  goBackFunc: root.goBackToCall,
  selectContact: root.selectContact,
  createChatContact: root.createChatContact,
  loadPhoneAddressBook: root.loadPhoneAddressBook,
  updateSelection: root.updateSelection,
  enterContactSelectMode: root.enterContactSelectMode,
  enterContactSelectModeAll: root.enterContactSelectModeAll,
  exitContactSelectMode: root.exitContactSelectMode,
  softDeleteContacts: root.softDeleteContacts,
  mergeContacts: root.mergeContacts,
  restoreContacts: root.restoreContacts,
  loadGraveyardContacts: root.loadGraveyardContacts,
  restoreGraveyardContacts: root.restoreGraveyardContacts,
  ejectContacts: root.ejectContacts,
  onContactsFilterChange: root._contactsFilterChanged,
  onSessionButtonsChange: root._sessionButtonsChanged,
  onDialUriConsumed: root.clearExternalDialUri,
  toggleSearchContacts: root.toggleSearchContacts,
  toggleSearchMessages: root.toggleSearchMessages,
  toggleQRCodeScannerFunc: root.toggleQRCodeScanner,
  cancelQRCodeScanner: root.cancelQRCodeScanner,
  filterHistoryFunc: root.filterHistory,
  togglePinned: root.togglePinned,
  toggleDnd: root.toggleDnd,
  toggleResizeContent: root.toggleResizeContent,
  markAudioMessageDisplayed: root.markAudioMessageDisplayed,
  sendPeaksMessage: root.sendPeaksMessage,
  sendConsumedMessage: root.sendConsumedMessage,
  requestMicPermission: root.requestMicPermission,
  shareContent: root.shareContent,
  cancelShareContent: root.endShareContent,
  vibrate: root.vibrate,
  startLocationShare: root._startLocationShare,
});

export const homeProperties = operations({
  _homeProperties(): ReadyBoxProps {
    return {
      ...screenProps(this),
      ...conversationProps(this),
      ...conversationOperations(this),
      ...fileOperations(this),
      ...callRecordOperations(this),
      ...locationProps(this),
      ...contactListProps(this),
      ...contactPickingProps(this),
      ...contactListOperations(this),
      ...homeState(this),
      ...homeOperations(this),
    };
  },

  /** From the button beside a chat. */
  _startLocationShare(): void {
    this.navigationBarRef.current?.handleMenu('pinLocation');
  },

  _refreshAccountInfoNow(): Promise<ServerAccountInfo | null> {
    return this.refreshAccountInfo({ force: true });
  },

  /**
   * The navigation bar offers less while the Deleted folder or the graveyard shows. Who was picked there isn't seen
   * among the others, nor the other way round.
   */
  _contactsFilterChanged(activeContactsFilter: string | null): void {
    const { activeContactsFilter: before, contactSelectMode } = this.state;
    if (activeContactsFilter === before) return;
    this.setState({ activeContactsFilter });
    if (contactSelectMode && [before, activeContactsFilter].some(isDeletedMode)) this.exitContactSelectMode();
  },

  _sessionButtonsChanged(sessionButtons: SessionButtons): void {
    const { callButtons, locationShare } = this.state.sessionButtons ?? {};
    if (sessionButtons.callButtons !== callButtons || sessionButtons.locationShare !== locationShare)
      this.setState({ sessionButtons });
  },
});
