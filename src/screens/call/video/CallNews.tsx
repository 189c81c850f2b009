import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import { BAR_HEIGHT } from '../CallOverlay';
import type { VideoCall } from './useVideoCall';

interface CallNewsProps {
  video: VideoCall;
  /** How much of the picture it takes: nothing without news. */
  measured(height: number): void;
}

/** What the user should know of the call just now, in a line of its own under the bar. */
export function CallNews({ measured, video }: CallNewsProps): ReactElement {
  const { controlsShown, screen } = video;
  const news = newsOf(video);
  return (
    <View
      style={[styles.place, { top: screen.insets.top + (controlsShown ? BAR_HEIGHT : 0) }]}
      onLayout={({ nativeEvent }) => measured(nativeEvent.layout.height)}
    >
      {news ? (
        <View role="status" style={styles.line}>
          {news.isWarning ? <Icon name="wifi-strength-alert-outline" size={18} color="#FFC107" /> : null}
          <Text style={styles.text}>{news.text}</Text>
        </View>
      ) : null}
    </View>
  );
}

function newsOf({
  isPeerSharing,
  picture,
  screen,
  screenRequest: { notice },
  showsOwn,
}: VideoCall): { text: string; isWarning: boolean } | null {
  // Once a screen is there, nobody wants to read what has become of asking for it.
  if (notice && !isPeerSharing) return { text: notice, isWarning: false };
  // The last frame stays, and is not the newest.
  const isPoor = picture === 'poor' && !showsOwn && !screen.reconnectingCall;
  return isPoor ? { text: 'Poor connection', isWarning: true } : null;
}

const styles = StyleSheet.create({
  place: { position: 'absolute', zIndex: 11, left: 12, right: 12, alignItems: 'center', pointerEvents: 'none' },
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    marginTop: 8,
    paddingVertical: 5,
    paddingHorizontal: 12,
    borderRadius: 14,
    backgroundColor: 'rgba(0, 0, 0, 0.7)',
  },
  text: { flexShrink: 1, color: 'white', fontSize: 14, lineHeight: 18, textAlign: 'center' },
});
