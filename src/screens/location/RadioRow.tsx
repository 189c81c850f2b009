import type { ReactElement } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import { useModalColors } from '../../core/ui/paperTheme';

export interface RadioRowProps {
  label: string;
  isOn: boolean;
  disabled: boolean;
  onPress(): void;
}

/** One of several answers, one below the other. */
export function RadioRow({ disabled, isOn, label, onPress }: RadioRowProps): ReactElement {
  const { link, textSecondary } = useModalColors();
  return (
    <Pressable
      role="radio"
      aria-label={label}
      aria-checked={isOn}
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onPress}
      style={[styles.row, disabled && styles.disabled]}
    >
      <Icon name={isOn ? 'radiobox-marked' : 'radiobox-blank'} size={22} color={isOn ? link : textSecondary} />
      <Text style={styles.label}>{label}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 44 },
  disabled: { opacity: 0.4 },
  label: { fontSize: 14, lineHeight: 20 },
});
