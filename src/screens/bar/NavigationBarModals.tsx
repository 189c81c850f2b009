/*
 * Mounts the dialogs of the bar, grouped by subject, and hands each the props and callbacks it
 * needs. Most are shown by a flag in the bar's state and closed with turn. The payment, key export
 * and call link dialogs are shown by props instead, so closing them goes through a callback of the
 * bar's owner. A dialog that leads to another one closes itself first.
 */
import type { ReactElement } from 'react';
import { DeleteAccountModal } from '../../accounts/deletion/DeleteAccountModal';
import { PaymentInfoModal } from '../../accounts/PaymentInfoModal';
import { SwitchAccountModal } from '../../accounts/SwitchAccountModal';
import { CallMeMaybeModal } from '../../calls/links/CallMeMaybeModal';
import { useBelongings } from '../../core/ui/screen';
import { ExportDataModal } from '../../export/ExportDataModal';
import { ExportPrivateKeyModal } from '../../keys/ExportPrivateKeyModal';
import { GenerateKeysModal } from '../../keys/GenerateKeysModal';
import { DeleteHistoryModal } from '../../messaging/DeleteHistoryModal';
import { RefetchMessagesModal } from '../../messaging/RefetchMessagesModal';
import { DeleteFileTransfers } from '../../transfer/DeleteFileTransfers';
import { FreeUpSpaceModal } from '../../transfer/FreeUpSpaceModal';
import { AboutModal } from './AboutModal';
import { ContactDialogs } from './ContactDialogs';
import { LocationDialogs } from './LocationDialogs';
import { hasMessages, isOwnAddress } from './menuFacts';
import type { NavigationBar } from './NavigationBar';

/** Every dialog that the menus open. */
export const NavigationBarModals = ({ bar }: { bar: NavigationBar }): ReactElement => (
  <>
    <AccountDialogs bar={bar} />
    <ContactDialogs bar={bar} />
    <KeyDialogs bar={bar} />
    <LocationDialogs bar={bar} />
    <ReachingDialogs bar={bar} />
    <StorageDialogs bar={bar} />
  </>
);

/**
 * The payment dialog follows the props, since it is opened and closed by the owner's
 * togglePaymentInfoModal. The other two follow flags in the bar's state.
 */
function AccountDialogs({ bar: { props, state, turn } }: { bar: NavigationBar }): ReactElement {
  const { accountId, accountInfo, deleteAccountUrl } = props;
  // While accountInfo is null, the deletion dialog is told that no request is pending, that
  // deletion is not allowed and that the owner's email is empty. The void before deleteAccount and
  // switchAccount drops their promises, so the dialogs get nothing back to wait for.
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

/**
 * The export dialog draws on both sides: the props say whether it shows, while the state holds its
 * password and whether it serves a backup. It therefore closes through closeKeyExport, which deals
 * with both, and turn is enough for the key generation, which has one flag.
 */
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

/** The next dialog opens once this one has gone. */
const DONATE_AFTER_MS = 300;

function ReachingDialogs({ bar: { props, state, turn } }: { bar: NavigationBar }): ReactElement {
  const { accountId, publicUrl, togglePaymentInfoModal } = props;
  // Taken at the top of the component, as React asks of hooks, and used later when the donate
  // button is pressed.
  const owned = useBelongings();
  const closeAbout = (): void => turn('showAboutModal', false);
  // Slashes at the end of publicUrl are cut before the path is added, so "base//" and "base" both
  // give "base/call/ann" for the account "ann". Slashes further inside stay. The dialog also gets
  // publicUrl itself, uncut.
  return (
    <>
      <AboutModal
        show={state.showAboutModal}
        close={closeAbout}
        currentVersion={props.currentVersion}
        devMode={props.devMode}
        toggleDevMode={props.toggleDevMode}
        onDonate={() => {
          // The About dialog has its own flag and would otherwise stay open beneath the payment
          // dialog.
          closeAbout();
          // The payment dialog belongs to AccountDialogs and is shown by a prop, so it is opened
          // through the owner and not with turn. The argument becomes the reason that the dialog
          // is given.
          owned.after(DONATE_AFTER_MS, () => togglePaymentInfoModal('donate'));
        }}
      />
      <CallMeMaybeModal
        show={props.showCallMeMaybeModal}
        close={props.hideCallMeMaybeModal}
        callUrl={`${publicUrl.replace(/\/+$/, '')}/call/${accountId}`}
        accountId={accountId}
        publicUrl={publicUrl}
        temporaryCallLinks={props.temporaryCallLinks}
        callLinks={props.callLinks}
        notify={props.postSystemNotification}
      />
    </>
  );
}

/**
 * The dialogs for history, fetching anew and transferred files are told which chat is open, or
 * null if there is none. The export and the freeing of space get no contact, so an open chat does
 * not narrow them.
 */
function StorageDialogs({ bar: { props, state, turn } }: { bar: NavigationBar }): ReactElement {
  const { accountId, selectedContact } = props;
  // Null stands for no open chat. The dialogs take the contact and its address separately, and
  // both come from the same selectedContact, so they cannot disagree.
  const uri = selectedContact?.uri ?? null;
  // For the history dialog, myself is true both with no chat open and in the chat with the user's
  // own address. The test for a missing address comes first, so isOwnAddress is not called with
  // null.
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
      <ExportDataModal
        show={state.showExportDataModal}
        close={() => turn('showExportDataModal', false)}
        accountId={accountId}
        userAgent={props.userAgent}
        exportSource={props.exportSource}
        announceDataExport={props.announceDataExport}
        beginDnd={props.beginDnd}
        endDnd={props.endDnd}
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
