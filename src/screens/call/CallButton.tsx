import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Icon } from '../../core/ui/Icon';
import type { IconName } from '../../core/ui/icons';

const tones = {
  plain: { ground: '#FFFFFF', ink: '#1F2A37' },
  chat: { ground: '#25D366', ink: '#FFFFFF' },
  hangup: { ground: '#E02D2D', ink: '#FFFFFF' },
};

export interface CallButtonProps {
  icon: IconName;
  label: string;
  tone?: keyof typeof tones;
  /** Of the disc. */
  size?: number;
  /** For a button that switches something on and off. */
  isOn?: boolean;
  isDisabled?: boolean;
  /** In yellow under the icon, which is its outline: so that everybody sees at once that it is on. */
  filling?: IconName | null;
  onPress(): void;
}

/** A round button of a call: the same everywhere, so that the hand finds it without the eye. */
export function CallButton({
  icon,
  label,
  tone = 'plain',
  size = 48,
  isOn,
  isDisabled = false,
  filling = null,
  onPress,
}: CallButtonProps): ReactElement {
  const { ground, ink } = tones[tone];
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-pressed={isOn}
      disabled={isDisabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        { width: size, height: size, borderRadius: size / 2, backgroundColor: ground },
        pressed && styles.pressed,
        isDisabled && styles.disabled,
      ]}
    >
      {filling ? (
        <View style={styles.filling}>
          <Icon name={filling} size={Math.round(0.55 * size)} color="#FFEB3B" />
        </View>
      ) : null}
      <Icon name={icon} size={Math.round(0.55 * size)} color={ink} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { alignItems: 'center', justifyContent: 'center', boxShadow: '0 1px 4px rgba(0,0,0,0.3)' },
  filling: { position: 'absolute' },
  pressed: { opacity: 0.7 },
  disabled: { opacity: 0.5 },
});
