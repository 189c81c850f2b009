import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { darkMode } from '../../../core/ui/darkMode';

/** Behind white text that lies on the conversation's background. */
export const noteGround = (): string => (darkMode.isDark() ? 'rgba(255,255,255,0.15)' : 'rgba(0,0,0,0.45)');

/** In the middle of a list that has nothing to show. */
export const Note = ({ children }: { children: string }): ReactElement => (
  <View pointerEvents="none" style={styles.place}>
    <Text style={[styles.note, { backgroundColor: noteGround() }]}>{children}</Text>
  </View>
);

const styles = StyleSheet.create({
  place: { position: 'absolute', inset: 0, alignItems: 'center', justifyContent: 'center', padding: 24 },
  note: {
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderRadius: 18,
    color: 'white',
    fontSize: 14,
    lineHeight: 20,
    textAlign: 'center',
  },
});
