import type { ReactElement } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { useModalColors } from './paperTheme';

export interface TextLinkProps {
  children: string;
  /** For a screen reader, where the text alone says too little. */
  label?: string;
  onPress(): void;
  color?: string;
}

export function TextLink({ children, label = children, onPress, color }: TextLinkProps): ReactElement {
  const { link } = useModalColors();
  return (
    <Pressable
      role="link"
      aria-label={label}
      onPress={onPress}
      style={({ pressed }) => [styles.link, pressed && styles.pressed]}
    >
      <Text style={[styles.text, { color: color ?? link }]}>{children}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  link: { minHeight: 40, justifyContent: 'center' },
  pressed: { opacity: 0.6 },
  text: { fontSize: 14, lineHeight: 20, textAlign: 'center' },
});
