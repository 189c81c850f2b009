import type { ReactElement } from 'react';
import { StyleSheet } from 'react-native';
import { Dialog } from '../../core/ui/Dialog';
import { DialogButton } from '../../core/ui/DialogButton';
import type { Call } from '../../nuvrartc/types';
import { CallDTMFPad } from './DTMFPad';

export interface DTMFModalProps {
  show: boolean;
  hide(): void;
  call: Pick<Call, 'id' | 'state'> | null;
  callKeepSendDtmf(digits: string): void;
}

/** The keypad during a call, for machines that ask to press a key. */
export const DTMFModal = ({ show, hide, ...sending }: DTMFModalProps): ReactElement => (
  <Dialog
    visible={show}
    onBack={hide}
    onBackdropPress={hide}
    style={styles.card}
    buttons={<DialogButton mode="text" label="Close" onPress={hide} />}
  >
    <CallDTMFPad {...sending} />
  </Dialog>
);

const styles = StyleSheet.create({ card: { width: 300, borderRadius: 20 } });
