import type { ReactNode } from 'react';
import { AvatarConflictModal } from '../../addressbook/avatars/AvatarConflictModal';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { shownDnd } from '../../core/shownValues';
import { ImportContactsModal } from '../../export/ImportContactsModal';
import { ImportDataModal } from '../../export/ImportDataModal';
import { RestoreMessagesModal } from '../../export/RestoreMessagesModal';
import { ImportPrivateKeyModal } from '../../keys/ImportPrivateKeyModal';
import { RestoreKeyModal } from '../../keys/RestoreKeyModal';
import { chatProperties } from '../chat/route';
import { contactListProperties } from '../contacts/route';
import { LocationSharingContext } from '../location/LocationSharingContext';
import { isDeletedMode } from './homeCategories';
import { ReadyBox } from './ReadyBox';
import type { SessionButtons } from './readyBoxState';

const homeState = ({ _keptMemos, _uiIsFolded, currentRoute, state }: Nuvra) => ({
  keptMemos: _keptMemos,
  isFolded: _uiIsFolded(),
  keyboardVisible: state.keyboardVisible,
  /** The screen is drawn under a conference that is still connecting. */
  conferenceConnecting: currentRoute === '/conference' && state.audioConfConnecting,
  keyStatus: state.keyStatus,
  keyEscrowChecked: state.keyEscrowChecked,
  /** The first one, or another, is being made. */
  generatingKey: state.generatingKey,
  showImportPrivateKeyModal: state.showImportPrivateKeyModal,
  autoAnswerMode: Boolean(state.accountSetting['account']?.['autoAnswerMode']),
  hasAutoAnswerContacts: state.hasAutoAnswerContacts,
  appDnd: shownDnd(state),
  contactsSyncing: state.contactsSyncing,
  missedCalls: state.missedCalls,
  addressBookContacts: state.contacts,
  graveyardCount: state.graveyardCount,
  /** Grows each time contacts go to the Deleted folder. */
  gotoDeletedSignal: state.gotoDeletedSignal,
  searchContacts: state.searchContacts,
  /** The user has refused the phone's own contacts. */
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
  /** Tells for a moment that nothing is left to fetch. */
  storageUpToDate: state.storageUpToDateBanner,
  contactIsSharing: state.contactIsSharing,
});

const homeOperations = (root: Nuvra) => ({
  startCall: root.callKeepStartCall,
  startConference: root.callKeepStartConference,
  showConferenceModalFunc: root.showConferenceModal,
  hideConferenceModalFunc: root.hideConferenceModal,
  /** Only while a conference connects. */
  cancelConnectingConference: root._cancelConnectingConference,
  /** Those who were picked are called into the running conference. */
  invitePickedContacts: root.invitePickedContacts,
  /** Nobody else is invited: back into the room. */
  finishInvite: root.finishInviteToConference,
  /** To the running call. */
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
  /** Absent until the phone can share places. */
  startLocationShare: root._startLocationShare,
});

export const homeProperties = (root: Nuvra) => ({
  ...chatProperties(root),
  ...contactListProperties(root),
  ...homeState(root),
  ...homeOperations(root),
});
export type ReadyBoxProps = ReturnType<typeof homeProperties>;

const nobody: readonly never[] = [];

export const homeRoute = operations({
  /** The home screen, with the bar above it unless a viewer fills the screen. */
  ready(): ReactNode {
    return (
      <>
        {this.state.fullScreen ? null : this._drawBar()}
        <LocationSharingContext value={this._locationEngine}>
          <ReadyBox {...homeProperties(this)} />
        </LocationSharingContext>
        {drawRequests(this)}
      </>
    );
  },

  /** From the button beside a chat. */
  _startLocationShare(): void {
    this.navigationBarRef.current?.handleMenu('pinLocation');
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

/** Dialogs over the home screen that open by themselves, or from more than one place. */
function drawRequests(root: Nuvra): ReactNode {
  const { state } = root;
  return (
    <>
      <AvatarConflictModal
        show={state.avatarConflict !== null}
        items={state.avatarConflict?.items ?? nobody}
        onConfirm={root._avatarConflictConfirmed}
      />
      {root._drawCallRequests()}
      <ImportPrivateKeyModal
        show={state.showImportPrivateKeyModal}
        close={root.hideImportPrivateKeyModal}
        saveFunc={root.decryptPrivateKey}
        generateKeysFunc={root._replaceKeys}
        useExistingKeysFunc={root.useExistingKeys}
        privateKey={state.privateKey}
        keyDifferentOnServer={state.keyDifferentOnServer}
        keyStatus={state.keyStatus}
        status={state.privateKeyImportStatus}
        success={state.privateKeyImportSuccess}
      />
      <RestoreKeyModal
        show={state.showRestoreKeyModal}
        close={root.hideRestoreKeyModal}
        saveFunc={root.restorePrivateKey}
      />
      <ImportDataModal
        offered={state.importDataExport}
        close={root.closeImport}
        beginDnd={root.beginDnd}
        endDnd={root.endDnd}
        getLocalIds={root.getLocalExportIds}
        getLocalContactUris={root.getLocalContactUris}
        importMessageRows={root.importExportMessageRows}
        importContact={root.importExportContactRow}
        saveImportedFile={root.saveImportedExportFile}
        logImportedOrigin={root.logImportedOrigin}
        showImported={root._showImported}
        importLasts={root._importLasts}
      />
      <ImportContactsModal
        show={state.showImportContactsModal}
        close={root._closeBackups}
        backups={state.importContactsBackups}
        onImport={root.importContactsFromBackup}
        refresh={root.listContactBackups}
      />
      <RestoreMessagesModal
        show={state.showRestoreMessagesModal}
        close={root._closeBackups}
        backups={state.restoreMessagesBackups}
        onLoad={root.loadMessageBackup}
        onRestore={root.restoreMessagesFromBackup}
      />
      {root._drawLocationDialogs()}
    </>
  );
}
