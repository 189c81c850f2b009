import type { ReactNode } from 'react';
import { ConferenceRequestModal } from '../../calls/ConferenceRequestModal';
import { ScreenShareRequestModal } from '../../calls/ScreenShareRequestModal';
import { ImportContactsModal } from '../../export/ImportContactsModal';
import { ImportDataModal } from '../../export/ImportDataModal';
import { RestoreMessagesModal } from '../../export/RestoreMessagesModal';
import { ImportPrivateKeyModal } from '../../keys/ImportPrivateKeyModal';
import { RestoreKeyModal } from '../../keys/RestoreKeyModal';
import { AvatarConflictModal } from '../../addressbook/avatars/AvatarConflictModal';
import { operations } from '../../core/operations';

const nobody: readonly never[] = [];

/** Dialogs over the home screen that open by themselves, or from more than one place. */
export const requestDialogs = operations({
  /** What the other side of a call asks, wherever the user is meanwhile. */
  _drawCallRequests(): ReactNode {
    const { conferenceRequestModal, screenShareRequestModal } = this.state;
    const { fromUri } = screenShareRequestModal;
    const name = fromUri ? this.lookupContact(fromUri)?.name : null;
    return (
      <>
        <ConferenceRequestModal
          show={conferenceRequestModal.show}
          fromUri={conferenceRequestModal.fromUri}
          onAccept={this._acceptConferenceRequest}
          onDecline={this._declineConferenceRequest}
          close={this._closeConferenceRequestModal}
        />
        <ScreenShareRequestModal
          show={screenShareRequestModal.show}
          fromUri={fromUri}
          fromName={name ?? null}
          onAccept={this._acceptScreenShareRequest}
          onDecline={this._declineScreenShareRequest}
          close={this._closeScreenShareRequestModal}
        />
      </>
    );
  },

  _drawRequests(): ReactNode {
    const { state } = this;
    return (
      <>
        <AvatarConflictModal
          show={state.avatarConflict !== null}
          items={state.avatarConflict?.items ?? nobody}
          onConfirm={this._avatarConflictConfirmed}
        />
        {this._drawCallRequests()}
        <ImportPrivateKeyModal
          show={state.showImportPrivateKeyModal}
          close={this.hideImportPrivateKeyModal}
          saveFunc={this.decryptPrivateKey}
          generateKeysFunc={this._replaceKeys}
          useExistingKeysFunc={this.useExistingKeys}
          privateKey={state.privateKey}
          keyDifferentOnServer={state.keyDifferentOnServer}
          keyStatus={state.keyStatus}
          status={state.privateKeyImportStatus}
          success={state.privateKeyImportSuccess}
        />
        <RestoreKeyModal
          show={state.showRestoreKeyModal}
          close={this.hideRestoreKeyModal}
          saveFunc={this.restorePrivateKey}
        />
        <ImportDataModal
          offered={state.importDataExport}
          close={this.closeImport}
          beginDnd={this.beginDnd}
          endDnd={this.endDnd}
          getLocalIds={this.getLocalExportIds}
          getLocalContactUris={this.getLocalContactUris}
          importMessageRow={this.importExportMessageRow}
          importContact={this.importExportContactRow}
          saveImportedFile={this.saveImportedExportFile}
          logImportedOrigin={this.logImportedOrigin}
          showImported={this._showImported}
          importLasts={this._importLasts}
        />
        <ImportContactsModal
          show={state.showImportContactsModal}
          close={this._closeBackups}
          backups={state.importContactsBackups}
          onImport={this.importContactsFromBackup}
          refresh={this.listContactBackups}
        />
        <RestoreMessagesModal
          show={state.showRestoreMessagesModal}
          close={this._closeBackups}
          backups={state.restoreMessagesBackups}
          onLoad={this.loadMessageBackup}
          onRestore={this.restoreMessagesFromBackup}
        />
        {this._drawLocationDialogs()}
      </>
    );
  },
});
