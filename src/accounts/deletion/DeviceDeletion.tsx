import type { ReactElement } from 'react';
import { BackControl } from '../../core/ui/BackControl';
import { ConfirmedButton } from '../../core/ui/ConfirmedButton';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { Bold, Bullets, Statement, Warning } from './DeletionTexts';

export interface DeviceDeletionProps {
  accountId: string;
  width: number;
  back(): void;
  cancel(): void;
  confirm(): void;
}

export const DeviceDeletion = ({ accountId, width, back, cancel, confirm }: DeviceDeletionProps): ReactElement => (
  <DialogCard
    style={{ width }}
    header={<BackControl onPress={back} />}
    title="Delete on device"
    buttons={
      <>
        <DialogButton mode="outlined" label="Cancel" onPress={cancel} />
        <ConfirmedButton
          destructive
          icon="delete"
          labels={['Delete from device', 'Confirm delete']}
          onConfirm={confirm}
        />
      </>
    }
  >
    <Statement>
      You are about to permanently remove{'\n'}
      <Bold>{accountId}</Bold>
      {'\n'}from this device.
    </Statement>
    <Bullets
      lines={[
        'Your messages on this device will be deleted.',
        'Your local contacts for this account will be deleted.',
        'Your PGP private key on this device will be deleted.',
        'Cached files for this account will be deleted.',
      ]}
    />
    <Warning>
      This cannot be undone. Messages stored on the server are not affected and will re-sync if you sign in again.
    </Warning>
  </DialogCard>
);
