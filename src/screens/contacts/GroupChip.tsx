import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import { useModalColors } from '../../core/ui/paperTheme';

export interface GroupChipProps {
  name: string;
  /** What a tap does. */
  icon: string;
  action: string;
  /** Without it the chip only tells. */
  onPress?: (() => void) | undefined;
}

/** A group that a contact is in, or could be in. */
export function GroupChip({ action, icon, name, onPress }: GroupChipProps): ReactElement {
  const { panel, textPrimary, textSecondary } = useModalColors();
  const ground = [styles.chip, { backgroundColor: panel }];
  const label = <Text style={[styles.name, { color: textPrimary }]}>{name}</Text>;
  if (!onPress) return <View style={ground}>{label}</View>;
  return (
    <Pressable
      role="button"
      aria-label={action}
      onPress={onPress}
      style={({ pressed }) => [ground, pressed && styles.pressed]}
    >
      {label}
      <Icon name={icon} size={16} color={textSecondary} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  chip: { flexDirection: 'row', alignItems: 'center', gap: 4, height: 28, paddingHorizontal: 10, borderRadius: 14 },
  pressed: { opacity: 0.6 },
  name: { fontSize: 13, lineHeight: 18, letterSpacing: 0 },
});
