import type { ReactElement } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '../../core/ui/Icon';

/** In pixels, from the upper left corner of the map. */
export interface Spot {
  x: number;
  y: number;
}

export interface PinSpots {
  owner: Spot | null;
  peer: Spot | null;
  destination: Spot | null;
}

const HIDES_WITHIN = 8;
const STEP = 14;

const hides = (one: Spot | null, other: Spot): boolean =>
  one !== null && Math.abs(one.x - other.x) < HIDES_WITHIN && Math.abs(one.y - other.y) < HIDES_WITHIN;

/** Pins that would hide each other step aside. */
export function besideEachOther({ destination, owner, peer }: PinSpots): PinSpots {
  const seenPeer = peer && hides(owner, peer) ? { ...peer, x: peer.x + STEP } : peer;
  let marker = destination;
  if (marker && hides(owner, marker)) marker = { ...marker, x: marker.x - STEP };
  if (marker && hides(seenPeer, marker)) marker = { ...marker, y: marker.y - STEP };
  return { owner, peer: seenPeer, destination: marker };
}

interface PinProps {
  at: Spot;
  color: string;
}

export const AvatarPin = ({ at: { x, y }, color, initials }: PinProps & { initials: string }): ReactElement => (
  <View style={[styles.pin, { left: x - 15, top: y - 15, backgroundColor: color }]}>
    <Text selectable={false} style={styles.initials}>
      {initials || '?'}
    </Text>
  </View>
);

export const StartDot = ({ at: { x, y }, color }: PinProps): ReactElement => (
  <View style={[styles.dot, { left: x - 6.5, top: y - 6.5 }]}>
    <View style={[styles.dotFill, { backgroundColor: color }]} />
  </View>
);

export const DestinationMarker = ({ at: { x, y } }: { at: Spot }): ReactElement => (
  <View style={[styles.place, { left: x - 14, top: y - 26 }]}>
    <Icon name="map-marker" size={28} color="#27AE60" />
  </View>
);

/** Beside the first point of a track. */
export const StartLabel = ({ at: { x, y } }: { at: Spot }): ReactElement => (
  <View style={[styles.label, { left: x + 6, top: y - 14 }]}>
    <Text selectable={false} style={styles.letter}>
      A
    </Text>
  </View>
);

const styles = StyleSheet.create({
  place: { position: 'absolute' },
  pin: {
    position: 'absolute',
    width: 30,
    height: 30,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderRadius: 15,
    borderColor: 'white',
    boxShadow: '0 1px 3px rgba(0,0,0,0.4)',
  },
  initials: { fontSize: 11, lineHeight: 14, fontWeight: 'bold', color: 'white' },
  dot: { position: 'absolute', width: 13, height: 13, borderWidth: 2, borderRadius: 6.5, borderColor: 'white' },
  dotFill: { flex: 1, borderRadius: 4.5, opacity: 0.6 },
  label: {
    position: 'absolute',
    paddingHorizontal: 3,
    borderRadius: 4,
    backgroundColor: 'rgba(255,255,255,0.85)',
  },
  letter: { fontSize: 10, lineHeight: 13, fontWeight: 'bold', color: 'black' },
});
