import type { ReactElement } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import { Text, useTheme } from 'react-native-paper';
import { Icon } from './Icon';
import type { IconName } from './icons';
import { useModalColors } from './paperTheme';

export interface PillProps {
  label: string;
  icon?: IconName | undefined;
  /** Filled while it is. */
  isOn: boolean;
  /** One of several, or a switch of its own. */
  role?: 'radio' | 'switch';
  disabled?: boolean;
  onPress(): void;
}

/** A small button that shows by its ground whether it is chosen, or on. */
export function Pill({ label, icon, isOn, role = 'switch', disabled = false, onPress }: PillProps): ReactElement {
  const { colors } = useTheme();
  const { textPrimary, textSecondary } = useModalColors();
  const color = isOn ? colors.onPrimary : textPrimary;
  return (
    <Pressable
      role={role}
      aria-label={label}
      aria-checked={isOn}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.pill,
        isOn ? { borderColor: colors.primary, backgroundColor: colors.primary } : { borderColor: textSecondary },
        pressed && styles.pressed,
        disabled && !isOn && styles.disabled,
      ]}
    >
      {icon ? <Icon name={icon} size={17} color={color} /> : null}
      <Text style={[styles.label, { color }]}>{label}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 6,
    height: 32,
    paddingHorizontal: 12,
    borderWidth: 1,
    borderRadius: 16,
  },
  pressed: { opacity: 0.7 },
  disabled: { opacity: 0.4 },
  label: { fontSize: 14, lineHeight: 20, letterSpacing: 0 },
});
