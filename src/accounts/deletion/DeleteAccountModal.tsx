import { type ReactElement, useState } from 'react';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { useWindowSize } from '../../core/ui/screen';
import { open } from '../pages';
import type { DeleteRequest, ServerAccountInfo } from '../signingIn/serverConfiguration';
import { DeletionChoice } from './DeletionChoice';
import { Statement } from './DeletionTexts';
import { DeviceDeletion } from './DeviceDeletion';
import { PendingDeletion } from './PendingDeletion';
import { type DeletionAnswer, ServerCheck, ServerDeletion } from './ServerDeletion';

export interface DeletionProps {
  close(): void;
  /** Deletes the account on this device. */
  onConfirm(): void;
  accountId: string;
  deleteAccountUrl?: string | null;
  requestServerDeleteAccount(): Promise<DeletionAnswer>;
  abortServerDeleteAccount(): Promise<unknown>;
  refreshAccountInfo(options: { force: boolean }): Promise<ServerAccountInfo | null>;
  /** The server takes requests from the app. */
  allowDelete: boolean;
  ownerEmail: string;
  pendingDeleteRequest: DeleteRequest | null;
}

/** Removes the account from this device, or asks the server to delete it for good. */
export const DeleteAccountModal = ({ show, ...deletion }: DeletionProps & { show: boolean }): ReactElement => (
  <DialogWindow visible={show} onBack={deletion.close} onBackdropPress={deletion.close}>
    <Deletion {...deletion} />
  </DialogWindow>
);

type Step = 'choice' | 'device' | 'server check' | 'server';

function Deletion(props: DeletionProps): ReactElement {
  const { accountId, close, onConfirm, ownerEmail, refreshAccountInfo, requestServerDeleteAccount } = props;
  const [step, setStep] = useState<Step>('choice');
  const size = useWindowSize();
  const width = Math.min(560, Math.floor(0.92 * Math.min(size.width, size.height)));
  const back = (): void => setStep('choice');

  async function checkServer(): Promise<void> {
    setStep('server check');
    const info = await refreshAccountInfo({ force: true }).catch((error) => {
      console.log('[delete-account] server check failed:', error);
      return null;
    });
    // A request from another device shows beside the choice, where it can be aborted.
    const next = info?.delete_request ? 'choice' : 'server';
    setStep((now) => (now === 'server check' ? next : now));
  }

  switch (step) {
    case 'choice':
      return (
        <Choice {...props} width={width} pickDevice={() => setStep('device')} pickServer={() => void checkServer()} />
      );
    case 'device':
      return (
        <DeviceDeletion
          accountId={accountId}
          width={width}
          back={back}
          cancel={close}
          confirm={() => {
            onConfirm();
            close();
          }}
        />
      );
    case 'server check':
      return <ServerCheck width={width} back={back} />;
    case 'server':
      return (
        <ServerDeletion
          accountId={accountId}
          ownerEmail={ownerEmail}
          width={width}
          back={back}
          close={close}
          request={requestServerDeleteAccount}
        />
      );
  }
}

interface ChoiceProps extends DeletionProps {
  width: number;
  pickDevice(): void;
  pickServer(): void;
}

const Choice = ({ width, pickDevice, close, ...server }: ChoiceProps): ReactElement => (
  <DialogCard
    style={{ width }}
    title="Delete account"
    buttons={<DialogButton mode="outlined" label="Cancel" onPress={close} />}
  >
    <Statement>Choose where to delete the account from.</Statement>
    <DeletionChoice
      icon="cellphone-remove"
      title="Delete account on device"
      description="Removes messages, contacts, PGP key, and cached files for this account from this device. Your server account is untouched."
      onPress={pickDevice}
    />
    <ServerChoice {...server} close={close} />
  </DialogCard>
);

/** Deletion on the server: from here where it lets the app ask, else on its web page. */
function ServerChoice(props: Omit<ChoiceProps, 'width' | 'pickDevice'>): ReactElement | null {
  const { allowDelete, accountId, deleteAccountUrl, pendingDeleteRequest, abortServerDeleteAccount } = props;
  const title = 'Delete account on server';
  if (allowDelete)
    return (
      <DeletionChoice
        icon="server-remove"
        title={title}
        description={
          pendingDeleteRequest
            ? 'A delete request is pending — abort it below or click the email link to confirm.'
            : 'Permanently removes the SIP account from the server. A confirmation email is sent to the address on file; click the link within 2 days to finalize.'
        }
        disabled={pendingDeleteRequest !== null}
        onPress={props.pickServer}
      >
        {pendingDeleteRequest ? (
          <PendingDeletion request={pendingDeleteRequest} accountId={accountId} abort={abortServerDeleteAccount} />
        ) : null}
      </DeletionChoice>
    );
  if (!deleteAccountUrl) return null;
  return (
    <DeletionChoice
      isLink
      icon="open-in-new"
      title={title}
      accessibilityLabel="Delete account on server (opens browser)"
      description="Opens the server's account page in your browser. Sign in there to request deletion."
      onPress={() => {
        open(deleteAccountUrl);
        props.close();
      }}
    />
  );
}
