import type { ReactElement } from 'react';
import { StyleSheet } from 'react-native';
import { TextInput, type TextInputProps } from 'react-native-paper';
import { useModalColors } from './paperTheme';

export type { TextInput as FieldHandle } from 'react-native';

export interface FieldProps extends Omit<TextInputProps, 'mode' | 'theme' | 'label'> {
  label: string;
}

/** A text field as dialogs and forms have it. Its label is also its name for screen readers. */
export function Field({ label, left, style, ...others }: FieldProps): ReactElement {
  const { panel, textSecondary, link } = useModalColors();
  return (
    <TextInput
      mode="flat"
      label={label}
      aria-label={label}
      underlineColor={textSecondary}
      activeUnderlineColor={link}
      left={left}
      {...others}
      style={[styles.field, !left && styles.even, { backgroundColor: panel }, style]}
    />
  );
}

const styles = StyleSheet.create({
  field: { borderTopLeftRadius: 8, borderTopRightRadius: 8 },
  /** The toolkit's own measure, but fixed: else a label moves aside when an icon appears at the end of its field. */
  even: { paddingHorizontal: 16 },
});
