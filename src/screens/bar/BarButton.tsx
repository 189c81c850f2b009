import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Icon } from '../../core/ui/Icon';
import type { IconName } from '../../core/ui/icons';

export interface BarButtonProps {
  icon: IconName;
  label: string;
  /** Of the icon, in points. */
  size: number;
  color?: string;
  /** Of the disc behind the icon. */
  background?: string;
  /** For a button that switches something on and off. */
  isOn?: boolean;
  onPress(): void;
}

/** The disc may be small; the finger gets room enough around it. */
const TOUCH = 44;

export const BarButton = ({
  icon,
  label,
  size,
  color = 'white',
  background,
  isOn,
  onPress,
}: BarButtonProps): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    aria-pressed={isOn}
    onPress={onPress}
    style={({ pressed }) => [styles.button, pressed && styles.pressed]}
  >
    <View style={[styles.disc, { width: size + 16, height: size + 16, backgroundColor: background }]}>
      <Icon name={icon} size={size} color={color} />
    </View>
  </Pressable>
);

const styles = StyleSheet.create({
  button: { minWidth: TOUCH, minHeight: TOUCH, alignItems: 'center', justifyContent: 'center', borderRadius: 999 },
  pressed: { opacity: 0.6 },
  disc: { alignItems: 'center', justifyContent: 'center', borderRadius: 999 },
});
