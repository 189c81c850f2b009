import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { type ButtonProps, Text } from 'react-native-paper';
import { Dialog } from './Dialog';
import { DialogButton } from './DialogButton';

export interface ConfirmAction {
  label: string;
  onPress?: (() => void) | undefined;
  /** Wins over `cancel`. */
  mode?: ButtonProps['mode'];
  cancel?: boolean;
  destructive?: boolean;
}

export interface ConfirmActionModalProps {
  visible: boolean;
  title?: string;
  message?: string;
  actions?: ConfirmAction[] | null;
  onDismiss(): void;
}

/** Asks what to do next. It stays until its owner hides it. */
export const ConfirmActionModal = ({
  visible,
  title,
  message,
  actions,
  onDismiss,
}: ConfirmActionModalProps): ReactElement => (
  <Dialog
    visible={visible}
    title={title ?? ''}
    onBack={onDismiss}
    onBackdropPress={onDismiss}
    style={styles.card}
    buttons={
      <View style={styles.actions}>
        {(actions ?? []).map((action, place) => (
          <ActionButton key={place} {...action} />
        ))}
      </View>
    }
  >
    {message ? <Text style={styles.message}>{message}</Text> : null}
  </Dialog>
);

const ActionButton = ({ label, onPress, mode, cancel, destructive }: ConfirmAction): ReactElement => (
  <DialogButton
    label={label}
    onPress={() => onPress?.()}
    mode={mode ?? (cancel ? 'outlined' : 'contained')}
    {...(destructive ? { buttonColor: 'red', textColor: '#FFFFFF' } : {})}
    labelStyle={styles.label}
    style={styles.button}
  />
);

const styles = StyleSheet.create({
  card: { maxWidth: 440 },
  message: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  actions: { width: '100%', gap: 8 },
  button: { borderRadius: 8 },
  label: { fontSize: 15 },
});
