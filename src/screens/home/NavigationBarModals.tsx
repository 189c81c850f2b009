import type { ReactElement } from 'react';
import { DeleteAccountModal } from '../../accounts/DeleteAccountModal';
import { PaymentInfoModal } from '../../accounts/PaymentInfoModal';
import { SwitchAccountModal } from '../../accounts/SwitchAccountModal';
import { ConfirmActionModal } from '../../core/ui/ConfirmActionModal';
import { ExportPrivateKeyModal } from '../../keys/ExportPrivateKeyModal';
import { GenerateKeysModal } from '../../keys/GenerateKeysModal';
import type { NavigationBar } from './NavigationBar';

/** Every dialog that the menus open. */
export const NavigationBarModals = ({ bar }: { bar: NavigationBar }): ReactElement => (
  <>
    <AccountDialogs bar={bar} />
    <KeyDialogs bar={bar} />
    <ConfirmActionModal
      visible={bar.state.confirmDialog !== null}
      {...bar.state.confirmDialog}
      onDismiss={bar.closeConfirmDialog}
    />
  </>
);

function AccountDialogs({ bar: { props, state, turn } }: { bar: NavigationBar }): ReactElement {
  const { accountId, accountInfo, deleteAccountUrl } = props;
  return (
    <>
      <PaymentInfoModal
        show={props.showPaymentInfoModal}
        close={props.togglePaymentInfoModal}
        reason={props.paymentInfoReason}
        paymentAccounts={props.paymentAccounts}
      />
      <DeleteAccountModal
        show={state.showDeleteAccountModal}
        close={() => turn('showDeleteAccountModal', false)}
        onConfirm={() => void props.deleteAccount()}
        accountId={accountId}
        deleteAccountUrl={deleteAccountUrl}
        requestServerDeleteAccount={props.requestServerDeleteAccount}
        abortServerDeleteAccount={props.abortServerDeleteAccount}
        refreshAccountInfo={props.refreshAccountInfo}
        pendingDeleteRequest={accountInfo?.delete_request ?? null}
        allowDelete={Boolean(accountInfo?.allow_delete)}
        ownerEmail={accountInfo?.owner?.email ?? ''}
      />
      <SwitchAccountModal
        show={state.showSwitchAccountModal}
        close={() => turn('showSwitchAccountModal', false)}
        onLogout={props.logout}
        onSwitch={(address, password) => void props.switchAccount(address, password)}
        accountId={accountId}
        accountPasswords={props.accountPasswords}
      />
    </>
  );
}

const KeyDialogs = ({ bar: { closeKeyExport, props, state, turn } }: { bar: NavigationBar }): ReactElement => (
  <>
    <ExportPrivateKeyModal
      show={props.showExportPrivateKeyModal}
      close={closeKeyExport}
      password={state.privateKeyPassword}
      exportFunc={props.exportKey}
      backup={state.backupKey}
    />
    <GenerateKeysModal
      show={state.showGenerateKeysModal}
      close={() => turn('showGenerateKeysModal', false)}
      generateKeysFunc={props.generateKeysFunc}
    />
  </>
);
