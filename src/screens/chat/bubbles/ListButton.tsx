import type { ReactElement } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import { Icon } from '../../../core/ui/Icon';
import type { IconName } from '../../../core/ui/icons';
import { TouchMargin } from '../../../core/ui/TouchMargin';

interface ListButtonProps {
  icon: IconName;
  label: string;
  onPress(): void;
}

/** Floats over the messages. */
export const ListButton = ({ icon, label, onPress }: ListButtonProps): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    onPress={onPress}
    style={({ pressed }) => [styles.button, pressed && styles.pressed]}
  >
    <TouchMargin by={5} />
    <Icon name={icon} size={22} color="white" />
  </Pressable>
);

const styles = StyleSheet.create({
  button: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 17,
    backgroundColor: 'rgba(0,0,0,0.4)',
  },
  pressed: { backgroundColor: 'rgba(0,0,0,0.6)' },
});
