import type { ReactElement } from 'react';
import { Pressable, StyleSheet, type ViewStyle } from 'react-native';
import { Icon } from './Icon';
import type { IconName } from './icons';
import { TouchMargin } from './TouchMargin';

interface RoundControlProps {
  icon: IconName;
  label: string;
  onPress(): void;
  style: ViewStyle;
}

/** Over a picture or a video, whatever its colours are. */
export const RoundControl = ({ icon, label, onPress, style }: RoundControlProps): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    onPress={onPress}
    style={({ pressed }) => [styles.button, style, pressed && styles.pressed]}
  >
    <TouchMargin by={20} />
    <Icon name={icon} size={30} color="white" />
  </Pressable>
);

const styles = StyleSheet.create({
  button: {
    position: 'absolute',
    width: 52,
    height: 52,
    borderRadius: 26,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.6)',
  },
  pressed: { opacity: 0.6 },
});
