import type { ReactElement } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import { Icon } from '../../../core/ui/Icon';
import type { IconName } from '../../../core/ui/icons';
import { pressAndHold } from '../../../core/ui/pressAndHold';

export interface ToolbarButtonProps {
  icon: IconName | null;
  label: string;
  color: string;
  onPress(): void;
  /** What else it does when it is held, and in words. */
  onHold?: () => void;
  hint?: string;
}

export const ToolbarButton = ({ color, hint, icon, label, onHold, onPress }: ToolbarButtonProps): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    accessibilityHint={hint}
    onPress={onPress}
    {...(onHold && pressAndHold(onHold))}
    style={({ pressed }) => [styles.button, pressed && styles.pressed]}
  >
    {icon ? <Icon name={icon} size={24} color={color} /> : null}
  </Pressable>
);

const styles = StyleSheet.create({
  button: { width: 42, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 22 },
  pressed: { opacity: 0.5 },
});
