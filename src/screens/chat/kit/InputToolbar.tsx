import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { composerColors } from '../composing/composerColors';

export interface InputToolbarProps {
  /** What stands left of the text. */
  action?: ReactNode;
  composer: ReactNode;
  send: ReactNode;
}

/** The bar under a conversation: an action, the text, and what sends it. */
export const InputToolbar = ({ action, composer, send }: InputToolbarProps): ReactElement => (
  <View style={[styles.bar, { backgroundColor: composerColors().bar }]}>
    {action}
    <View style={styles.composer}>{composer}</View>
    {send}
  </View>
);

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'flex-end', minHeight: 44, gap: 2, padding: 6 },
  composer: { flex: 1, minWidth: 0 },
});
