import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { darkMode } from '../../../core/ui/darkMode';
import { Pulsing } from '../../home/Pulsing';

/** An empty bubble of the other side in which dots wait for the text. */
export function TypingIndicator(): ReactElement {
  const { bubbleIncoming, bubbleIncomingText } = darkMode.getTheme();
  return (
    <View role="status" aria-label="Typing" style={[styles.bubble, { backgroundColor: bubbleIncoming }]}>
      {[0, 1, 2].map((dot) => (
        <Pulsing key={dot}>
          <View style={[styles.dot, { backgroundColor: bubbleIncomingText }]} />
        </Pulsing>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  bubble: { flexDirection: 'row', alignSelf: 'flex-start', gap: 4, margin: 8, padding: 12, borderRadius: 16 },
  dot: { width: 7, height: 7, borderRadius: 4, opacity: 0.6 },
});
