import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import { useWindowSize } from '../../../core/ui/screen';
import { useWindowEdges } from '../../../core/ui/windowEdges';
import { UserIcon } from '../../contacts/UserIcon';
import { BAR_HEIGHT } from '../CallOverlay';
import type { CallScreenProps } from '../CallScreenProps';

type Peer = Pick<CallScreenProps, 'photo' | 'remoteDisplayName' | 'remoteUri'>;

/** Whoever shows nothing of themselves. */
export function PeerCover({
  lower,
  photo,
  remoteDisplayName,
  remoteUri,
  upper,
}: Peer & { upper: number; lower: number }): ReactElement {
  const { height, width } = useWindowSize();
  const size = Math.round(Math.min(0.35 * Math.min(width, height), height - upper - lower - 16 - 24 - 16));
  const name = remoteDisplayName || remoteUri;
  return (
    <View style={[styles.cover, { paddingBottom: lower }]}>
      <UserIcon size={size} identity={{ uri: remoteUri, name: remoteDisplayName ?? '', photo }} />
      {name ? (
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
      ) : null}
    </View>
  );
}

/** The last frame stays, and tells that it is not the newest. `covered`: what the phone's own camera takes from its top. */
export const PoorConnection = ({ covered }: { covered: number }): ReactElement => (
  <View role="status" style={[styles.chip, { top: covered + 12 }]}>
    <Icon name="wifi-strength-alert-outline" size={18} color="#FFC107" />
    <Text style={styles.chipText}>Poor connection</Text>
  </View>
);

/** What has become of something that the user asked for. */
export function Notice({ text }: { text: string }): ReactElement {
  const { covered } = useWindowEdges();
  return (
    <View role="status" style={[styles.notice, { top: BAR_HEIGHT + covered.top + 30 }]}>
      <Text style={styles.noticeText}>{text}</Text>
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
    gap: 16,
    backgroundColor: 'black',
  },
  name: { maxWidth: '80%', color: 'white', fontSize: 18, lineHeight: 24 },
  notice: {
    position: 'absolute',
    zIndex: 11,
    left: 20,
    right: 20,
    alignItems: 'center',
    pointerEvents: 'none',
  },
  noticeText: {
    paddingVertical: 8,
    paddingHorizontal: 14,
    borderRadius: 10,
    overflow: 'hidden',
    color: 'white',
    fontSize: 13,
    lineHeight: 18,
    textAlign: 'center',
    backgroundColor: 'rgba(0, 0, 0, 0.75)',
  },
  chip: {
    position: 'absolute',
    // Between the figures on the left and the small picture on the right.
    left: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingVertical: 6,
    paddingHorizontal: 12,
    borderRadius: 16,
    backgroundColor: 'rgba(0, 0, 0, 0.65)',
  },
  chipText: { color: 'white', fontSize: 14, lineHeight: 18 },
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
