import type { ReactElement } from 'react';
import { Pressable, StyleSheet, type ViewStyle } from 'react-native';
import { Icon } from '../../core/ui/Icon';
import type { IconName } from '../../core/ui/icons';
import { TouchMargin } from '../../core/ui/TouchMargin';

export interface MapButtonProps {
  icon: IconName;
  label: string;
  /** Of the disc and of the glyph on it, in points. */
  size: number;
  glyph: number;
  disabled?: boolean;
  /** Where it stands on the map. */
  place?: Pick<ViewStyle, 'left' | 'right' | 'top' | 'bottom'>;
  onPress(): void;
}

/** A disc on a map. It can be seen on every ground. */
export const MapButton = ({
  disabled = false,
  glyph,
  icon,
  label,
  onPress,
  place,
  size,
}: MapButtonProps): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    disabled={disabled}
    onPress={onPress}
    style={({ pressed }) => [
      styles.disc,
      place && styles.placed,
      place,
      { width: size, height: size, borderRadius: size / 2 },
      pressed && styles.pressed,
      disabled && styles.disabled,
    ]}
  >
    <TouchMargin by={size < 30 ? 9 : 4} />
    <Icon name={icon} size={glyph} color="#1F2A37" />
  </Pressable>
);

const styles = StyleSheet.create({
  disc: {
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(255,255,255,0.9)',
    boxShadow: '0 1px 3px rgba(0,0,0,0.35)',
  },
  placed: { position: 'absolute' },
  pressed: { backgroundColor: '#D5E3F0' },
  disabled: { opacity: 0.4 },
});
