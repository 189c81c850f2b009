import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { UserIcon } from '../../contacts/UserIcon';
import type { CallScreenProps } from '../CallScreenProps';

const NAME_HEIGHT = 24;
const GAP = 10;
/** In a wide window, the figures lie on the left of the name, and the small picture on its right. */
const BESIDE_NAME = 215;

interface PeerCoverProps extends Pick<CallScreenProps, 'photo' | 'remoteDisplayName' | 'remoteUri'> {
  /** By controls and news. */
  covered: { top: number; bottom: number };
}

/** Whoever shows nothing of themselves: their face, as large as there is room, and their name. */
export function PeerCover({ covered, photo, remoteDisplayName, remoteUri }: PeerCoverProps): ReactElement {
  const [size, setSize] = useState({ height: 0, width: 0 });
  const { height, width } = size;
  const room = height - covered.top - covered.bottom - (NAME_HEIGHT + 3 * GAP);
  const face = Math.round(Math.max(0, Math.min(0.35 * Math.min(width, height), room)));
  const name = remoteDisplayName || remoteUri;
  return (
    <View
      style={[styles.cover, { paddingTop: covered.top, paddingBottom: covered.bottom }]}
      onLayout={({ nativeEvent }) => setSize(nativeEvent.layout)}
    >
      <UserIcon size={face} identity={{ uri: remoteUri, name: remoteDisplayName ?? '', photo }} />
      {name ? (
        <Text numberOfLines={1} style={[styles.name, width > height && { maxWidth: width - 2 * BESIDE_NAME }]}>
          {name}
        </Text>
      ) : null}
    </View>
  );
}

/** Whose screen it is, and whether it is still up to date. */
export const ScreenTag = ({ isStale }: { isStale: boolean }): ReactElement => (
  <View style={styles.frame}>
    {isStale ? (
      <View style={styles.stale}>
        <Text style={styles.staleTitle}>No screen updates</Text>
        <Text style={styles.staleText}>Showing the last frame received</Text>
      </View>
    ) : null}
    <Text style={[styles.tag, isStale && styles.staleTag]}>{isStale ? 'REMOTE — NO UPDATES' : 'REMOTE'}</Text>
  </View>
);

const styles = StyleSheet.create({
  cover: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: GAP,
    backgroundColor: 'black',
  },
  name: { maxWidth: '80%', color: 'white', fontSize: 18, lineHeight: NAME_HEIGHT },
  frame: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  tag: {
    position: 'absolute',
    right: 6,
    bottom: 6,
    paddingVertical: 2,
    paddingHorizontal: 8,
    borderRadius: 4,
    overflow: 'hidden',
    color: 'white',
    fontSize: 12,
    lineHeight: 16,
    fontWeight: '700',
    backgroundColor: '#E53935',
  },
  staleTag: { backgroundColor: '#616161' },
  stale: { alignItems: 'center', padding: 14, borderRadius: 10, backgroundColor: 'rgba(0, 0, 0, 0.75)' },
  staleTitle: { color: 'white', fontSize: 16, lineHeight: 21, fontWeight: '600' },
  staleText: { color: 'rgba(255, 255, 255, 0.8)', fontSize: 13, lineHeight: 18 },
});
