import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Dialog } from '../../core/ui/Dialog';
import { DialogButton } from '../../core/ui/DialogButton';
import { useWindowSize } from '../../core/ui/screen';
import { CallDTMFPad, type CallDTMFPadProps } from './DTMFPad';

export interface DTMFModalProps extends Omit<CallDTMFPadProps, 'compact'> {
  show: boolean;
  hide(): void;
}

/** A lower window has no room for a button under the keys. */
const LOW = 480;

/** The keypad during a call, for machines that ask to press a key. */
export function DTMFModal({ show, hide, ...sending }: DTMFModalProps): ReactElement {
  const isLow = useWindowSize().height < LOW;
  const close = <DialogButton mode="text" compact={isLow} label="Close" onPress={hide} />;
  return (
    <Dialog
      visible={show}
      onBack={hide}
      onBackdropPress={hide}
      style={[styles.card, isLow && styles.lowCard]}
      buttons={isLow ? null : close}
    >
      <View style={isLow && styles.sideBySide}>
        <CallDTMFPad {...sending} compact={isLow} />
        {isLow ? close : null}
      </View>
    </Dialog>
  );
}

const styles = StyleSheet.create({
  card: { width: 300, borderRadius: 20 },
  lowCard: { width: 328 },
  sideBySide: { flexDirection: 'row', alignItems: 'center' },
});
