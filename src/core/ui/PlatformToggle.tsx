import type { ReactElement } from 'react';
import { Pressable, type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';
import { Text, useTheme } from 'react-native-paper';
import { Icon } from './Icon';
import type { IconName } from './icons';

export interface PlatformToggleProps {
  value: boolean;
  onValueChange: ((value: boolean) => void) | undefined;
  label: string;
  description?: string;
  iconName?: IconName;
  disabled?: boolean;
  style?: StyleProp<ViewStyle>;
  labelStyle?: StyleProp<TextStyle>;
}

/** An on/off switch with its label: the whole row can be pressed. It shows what its owner says, and remembers nothing. */
export function PlatformToggle({
  value,
  onValueChange,
  label,
  description,
  iconName,
  disabled = false,
  style,
  labelStyle,
}: PlatformToggleProps): ReactElement {
  const { colors } = useTheme();
  return (
    <Pressable
      role="switch"
      aria-label={label}
      aria-checked={value}
      disabled={disabled}
      onPress={() => onValueChange?.(!value)}
      style={({ pressed }) => [styles.row, pressed && styles.pressed, disabled && styles.disabled, style]}
    >
      <View style={[styles.track, value && styles.trackOn]}>
        <View style={styles.knob} />
      </View>
      {iconName ? <Icon name={iconName} size={20} color={value ? '#2ecc71' : '#555555'} /> : null}
      <View style={styles.texts}>
        <Text style={[styles.label, { color: colors.onSurface }, labelStyle]}>{label}</Text>
        {description ? (
          <Text style={[styles.description, { color: colors.onSurfaceVariant }]}>{description}</Text>
        ) : null}
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: 44, paddingVertical: 6 },
  pressed: { opacity: 0.7 },
  disabled: { opacity: 0.5 },
  track: { width: 44, height: 24, padding: 2, borderRadius: 12, alignItems: 'flex-start', backgroundColor: '#9e9e9e' },
  trackOn: { alignItems: 'flex-end', backgroundColor: '#2ecc71' },
  knob: { width: 20, height: 20, borderRadius: 10, backgroundColor: 'white' },
  texts: { flexShrink: 1 },
  label: { fontSize: 14, lineHeight: 20 },
  description: { fontSize: 11, lineHeight: 15 },
});
