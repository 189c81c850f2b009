import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { nightPalette } from '../core/ui/palettes';

/** It was changed on another device: until the user signs in with the new one, nothing comes here. */
export const PasswordChanged = ({ signInAnew }: { signInAnew(): void }): ReactElement => (
  <View role="status" style={styles.notice}>
    <Text numberOfLines={1} style={styles.text}>
      Your password was changed
    </Text>
    <Pressable role="button" aria-label="Sign in again" style={styles.button} onPress={signInAnew}>
      <Text style={styles.label}>Sign in again</Text>
    </Pressable>
  </View>
);

const styles = StyleSheet.create({
  notice: { flexDirection: 'row', alignItems: 'center', backgroundColor: '#333333' },
  text: { flex: 1, paddingHorizontal: 16, fontSize: 14, lineHeight: 20, color: '#F5F5F5' },
  button: { minHeight: 44, justifyContent: 'center', paddingHorizontal: 16 },
  label: { fontSize: 14, lineHeight: 20, fontWeight: 'bold', color: nightPalette.accent },
});
