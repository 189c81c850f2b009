import type { ReactElement } from 'react';
import { StyleSheet } from 'react-native';
import { Button, type ButtonProps } from 'react-native-paper';
import { useModalColors } from './paperTheme';

export interface DialogButtonProps extends Omit<ButtonProps, 'children' | 'theme'> {
  label: string;
  /** In red: what it does can't be taken back. */
  destructive?: boolean;
}

/** A button as dialogs and forms have it: high enough for a thumb, readable by day and by night. */
export function DialogButton({
  label,
  mode = 'contained',
  destructive = false,
  style,
  ...others
}: DialogButtonProps): ReactElement {
  const { danger, link, textSecondary } = useModalColors();
  const colors =
    mode !== 'contained'
      ? { textColor: destructive ? danger : link }
      : destructive
        ? { buttonColor: '#D32F2F', textColor: '#FFFFFF' }
        : {};
  return (
    <Button
      accessibilityLabel={label}
      contentStyle={[styles.content, others.compact && styles.compact]}
      {...colors}
      {...others}
      mode={mode}
      style={[mode === 'outlined' && { borderColor: textSecondary }, style]}
    >
      {label}
    </Button>
  );
}

const styles = StyleSheet.create({
  content: { minWidth: 64, minHeight: 44 },
  compact: { paddingHorizontal: 4 },
});
