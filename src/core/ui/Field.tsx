import type { ReactElement, ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { TextInput, type TextInputProps } from 'react-native-paper';
import { useModalColors } from './paperTheme';

export type { TextInput as FieldHandle } from 'react-native';

export interface FieldProps extends Omit<TextInputProps, 'mode' | 'theme' | 'label'> {
  label: string;
  /** Null keeps the place free for an icon that comes and goes: without it, the label would be drawn beside the text. */
  right?: ReactNode;
}

/** A text field as dialogs and forms have it. Its label is also its name for screen readers. */
export function Field({ label, right, style, ...others }: FieldProps): ReactElement {
  const { panel, textSecondary, link } = useModalColors();
  return (
    <TextInput
      mode="flat"
      label={label}
      aria-label={label}
      underlineColor={textSecondary}
      activeUnderlineColor={link}
      right={right === null ? <TextInput.Affix text="" /> : right}
      {...others}
      style={[styles.field, { backgroundColor: panel }, style]}
    />
  );
}

const styles = StyleSheet.create({ field: { borderTopLeftRadius: 8, borderTopRightRadius: 8 } });
