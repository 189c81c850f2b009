import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { type ButtonProps, Text } from 'react-native-paper';
import { DialogButton } from './DialogButton';
import { DialogWindow } from './DialogWindow';
import { modalStyles } from './modalStyles';
import { ThemedModalSurface } from './ThemedModalSurface';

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
  <DialogWindow visible={visible} onBack={onDismiss} onBackdropPress={onDismiss}>
    <ThemedModalSurface elevation={3} style={[modalStyles.modalSurface, styles.card]}>
      {title ? (
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
      ) : null}
      {message ? <Text style={styles.message}>{message}</Text> : null}
      <View style={styles.actions}>
        {(actions ?? []).map((action, place) => (
          <ActionButton key={place} {...action} />
        ))}
      </View>
    </ThemedModalSurface>
  </DialogWindow>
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
  card: { alignSelf: 'center', width: '100%', maxWidth: 440, padding: 16, gap: 12 },
  title: { fontSize: 22, lineHeight: 28, textAlign: 'center' },
  message: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  actions: { gap: 8 },
  button: { borderRadius: 8 },
  label: { fontSize: 15 },
});
