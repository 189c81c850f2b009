import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

export interface InputToolbarProps {
  /** What stands left of the text. */
  action?: ReactNode;
  composer: ReactNode;
  send: ReactNode;
}

/** The bar under a conversation: an action, the text, and what sends it. */
export const InputToolbar = ({ action, composer, send }: InputToolbarProps): ReactElement => (
  <View style={styles.bar}>
    {action}
    <View style={styles.composer}>{composer}</View>
    {send}
  </View>
);

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'flex-end', minHeight: 44, backgroundColor: 'white' },
  composer: { flex: 1 },
});
