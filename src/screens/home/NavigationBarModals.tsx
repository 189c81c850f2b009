import type { ReactElement } from 'react';
import { DeleteAccountModal } from '../../accounts/DeleteAccountModal';
import { PaymentInfoModal } from '../../accounts/PaymentInfoModal';
import { SwitchAccountModal } from '../../accounts/SwitchAccountModal';
import { ExportPrivateKeyModal } from '../../keys/ExportPrivateKeyModal';
import { GenerateKeysModal } from '../../keys/GenerateKeysModal';
import { DeleteFileTransfers } from '../../transfer/DeleteFileTransfers';
import { DeleteHistoryModal } from '../../messaging/DeleteHistoryModal';
import { FreeUpSpaceModal } from '../../transfer/FreeUpSpaceModal';
import { RefetchMessagesModal } from '../../messaging/RefetchMessagesModal';
import { ContactDialogs } from './ContactDialogs';
import { hasMessages, isOwnAddress } from './menuFacts';
import type { NavigationBar } from './NavigationBar';

/** Every dialog that the menus open. */
export const NavigationBarModals = ({ bar }: { bar: NavigationBar }): ReactElement => (
  <>
    <AccountDialogs bar={bar} />
    <ContactDialogs bar={bar} />
    <KeyDialogs bar={bar} />
    <StorageDialogs bar={bar} />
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

function StorageDialogs({ bar: { props, state, turn } }: { bar: NavigationBar }): ReactElement {
  const { accountId, selectedContact } = props;
  const uri = selectedContact?.uri ?? null;
  return (
    <>
      <DeleteHistoryModal
        show={state.showDeleteHistoryModal}
        close={() => turn('showDeleteHistoryModal', false)}
        uri={uri}
        defaultDomain={props.defaultDomain}
        hasMessages={hasMessages(selectedContact, props.messages)}
        deleteMessages={props.deleteMessages}
        filteredMessageIds={props.filteredMessageIds}
        selectedContact={selectedContact}
        myself={!uri || isOwnAddress(uri, accountId)}
      />
      <FreeUpSpaceModal
        show={state.showFreeUpSpaceModal}
        close={() => turn('showFreeUpSpaceModal', false)}
        loadInventory={props.loadFreeSpaceInventory}
        freeUpSpace={props.freeUpSpace}
      />
      <RefetchMessagesModal
        show={state.showRefetchMessagesModal}
        close={() => turn('showRefetchMessagesModal', false)}
        refetchMessages={props.refetchMessages}
        selectedContact={selectedContact}
      />
      <DeleteFileTransfers
        show={state.showDeleteFileTransfers}
        close={() => turn('showDeleteFileTransfers', false)}
        selectedContact={selectedContact}
        uri={uri}
        deleteFilesFunc={props.deleteFiles}
        transferedFiles={props.transferedFiles}
        transferedFilesSizes={props.transferedFilesSizes}
        getTransferedFiles={props.getTransferedFiles}
      />
    </>
  );
}
