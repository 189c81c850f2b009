import type { ReactNode } from 'react';
import { ImportPrivateKeyModal } from '../../keys/ImportPrivateKeyModal';
import { RestoreKeyModal } from '../../keys/RestoreKeyModal';
import { operations } from '../operations';

/** Dialogs over the home screen that open by themselves, or from more than one place. */
export const requestDialogs = operations({
  _drawRequests(): ReactNode {
    const { state } = this;
    return (
      <>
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
      </>
    );
  },
});
