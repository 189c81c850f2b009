import { type ReactElement, useEffect, useReducer } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import { StreamView } from '../../core/ui/StreamView';
import { UserIcon } from '../contacts/UserIcon';

export interface RoomTileProps {
  name: string;
  /** Whose initials show without a picture; as the name, where nothing is said. */
  fullName?: string;
  address: string;
  photo?: string | null | undefined;
  stream: MediaStream | null;
  muted?: boolean;
  mirror?: boolean;
  width: number;
  height: number;
}

/** Somebody in the room: their picture while they send one, else their face or initials. */
export function RoomTile({
  address,
  fullName,
  height,
  mirror,
  muted,
  name,
  photo,
  stream,
  width,
}: RoomTileProps): ReactElement {
  const isSeen = useSendsPicture(stream);
  const icon = Math.min(96, Math.round(0.5 * Math.min(width, height)));
  return (
    <View role="group" aria-label={name} style={[styles.tile, { width, height }]}>
      {isSeen ? (
        <StreamView stream={stream} mirror={mirror ?? false} />
      ) : (
        <UserIcon size={icon} identity={{ uri: address, name: fullName ?? name, photo: photo ?? null }} />
      )}
      <View style={styles.foot}>
        {muted ? <Icon name="microphone-off" size={14} color="white" /> : null}
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
      </View>
    </View>
  );
}

/** A camera that is off goes on as a track, which says that it is muted. */
function useSendsPicture(stream: MediaStream | null): boolean {
  const [, redraw] = useReducer((drawn: number) => drawn + 1, 0);
  const track = stream?.getVideoTracks().find(({ readyState }) => readyState === 'live');
  useEffect(() => {
    const events = ['mute', 'unmute', 'ended'];
    for (const event of events) track?.addEventListener(event, redraw);
    return () => {
      for (const event of events) track?.removeEventListener(event, redraw);
    };
  }, [track]);
  return track !== undefined && track.enabled && !track.muted;
}

const styles = StyleSheet.create({
  tile: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 10,
    backgroundColor: '#232A31',
  },
  foot: {
    position: 'absolute',
    left: 6,
    bottom: 6,
    maxWidth: '90%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 8,
    paddingVertical: 2,
    borderRadius: 10,
    backgroundColor: 'rgba(0, 0, 0, 0.55)',
  },
  name: { flexShrink: 1, color: 'white', fontSize: 13, lineHeight: 18, letterSpacing: 0 },
});
