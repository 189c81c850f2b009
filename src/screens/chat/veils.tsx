import { type ReactElement, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { useBelongings } from '../../core/ui/screen';

/** What is read faster than this comes without a flicker. */
const SHOWN_AFTER_MS = 200;
const HIDDEN_AFTER_MS = 5000;

/** Over the chat while another part of the conversation is read, but never for long. */
export function LoadingVeil(): ReactElement | null {
  const [isShown, setShown] = useState(false);
  const owned = useBelongings();
  useEffect(() => {
    owned.after(SHOWN_AFTER_MS, () => setShown(true));
    owned.after(HIDDEN_AFTER_MS, () => setShown(false));
  }, [owned]);
  return isShown ? (
    <View role="status" aria-label="Loading messages" style={[styles.veil, styles.light]}>
      <ActivityIndicator size="large" color="white" />
    </View>
  ) : null;
}

/** While picked pictures and videos are made ready. */
export const ProcessingVeil = (): ReactElement => (
  <View role="status" style={[styles.veil, styles.dark]}>
    <Text style={styles.text}>Processing content...</Text>
    <ActivityIndicator size="large" color="white" />
  </View>
);

const styles = StyleSheet.create({
  veil: { position: 'absolute', inset: 0, alignItems: 'center', justifyContent: 'center', gap: 20 },
  light: { backgroundColor: 'rgba(0,0,0,0.4)' },
  dark: { backgroundColor: 'rgba(0,0,0,0.6)' },
  text: { color: 'white', fontSize: 20, lineHeight: 26 },
});
