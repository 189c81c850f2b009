import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from './Icon';
import type { IconName } from './icons';
import { useModalColors } from './paperTheme';

export interface ChipProps {
  name: string;
  /** Says what kind of thing it is. */
  sign?: IconName;
  /** What a tap does. */
  icon: IconName;
  action: string;
  /** Without it the chip only tells. */
  onPress?: (() => void) | undefined;
}

/** One of several things that can be taken or left, such as the groups of a contact. */
export function Chip({ action, icon, name, onPress, sign }: ChipProps): ReactElement {
  const { panel, textPrimary, textSecondary } = useModalColors();
  const ground = [styles.chip, { backgroundColor: panel }];
  const label = (
    <>
      {sign ? <Icon name={sign} size={16} color={textSecondary} /> : null}
      <Text numberOfLines={1} style={[styles.name, { color: textPrimary }]}>
        {name}
      </Text>
    </>
  );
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
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    height: 28,
    maxWidth: '100%',
    paddingHorizontal: 10,
    borderRadius: 14,
  },
  pressed: { opacity: 0.6 },
  name: { flexShrink: 1, fontSize: 13, lineHeight: 18, letterSpacing: 0, writingDirection: 'auto' },
});
