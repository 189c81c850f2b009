import type { ReactElement } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from './Icon';
import { useModalColors } from './paperTheme';

export interface BackControlProps {
  onPress(): void;
  disabled?: boolean;
}

/** To the previous step of a dialog. */
export function BackControl({ onPress, disabled = false }: BackControlProps): ReactElement {
  const { link } = useModalColors();
  return (
    <Pressable
      role="button"
      aria-label="Back"
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.control, (pressed || disabled) && styles.dimmed]}
    >
      <Icon name="chevron-left" size={24} color={link} />
      <Text style={[styles.text, { color: link }]}>Back</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  control: {
    alignSelf: 'flex-start',
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 44,
    paddingHorizontal: 12,
  },
  dimmed: { opacity: 0.5 },
  text: { fontSize: 16, lineHeight: 22 },
});
