import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Icon } from '../../../core/ui/Icon';
import { StreamView } from '../../../core/ui/StreamView';
import { fingersAreOurs } from '../../../core/ui/fingersAreOurs';
import type { IconName } from '../../../core/ui/icons';
import { TouchMargin } from '../../../core/ui/TouchMargin';
import { type Area, useDragged } from './useDragged';
import type { Point } from './zoom';

export interface SelfViewProps {
  stream: MediaStream | null;
  mirror: boolean;
  isFolded: boolean;
  /** What the picture may cover of the window. */
  free: Area;
  place: Point | null;
  setPlace(place: Point): void;
  /** Null where there is nothing to switch. */
  toggleCamera: (() => void) | null;
  close(): void;
}

const SLIP = 3;

/** The small picture in the corner: mostly the user. */
export function SelfView({ free, isFolded, mirror, place, setPlace, stream, ...props }: SelfViewProps): ReactElement {
  const size = isFolded ? { width: 72, height: 96 } : { width: 120, height: 160 };
  const area = { ...free, right: free.right - size.width, bottom: free.bottom - size.height };
  const { at, touches } = useDragged({ area, home: { x: area.right, y: area.top }, place, setPlace, slip: SLIP });
  return (
    <View
      role="group"
      aria-label="Self-view"
      {...touches}
      style={[styles.frame, fingersAreOurs, size, { left: at.x, top: at.y }]}
    >
      <View style={styles.picture}>
        <StreamView stream={stream} mirror={mirror} />
      </View>
      {props.toggleCamera ? (
        <Corner side="left" icon="camera-switch" label="Switch camera" onPress={props.toggleCamera} />
      ) : null}
      <Corner side="right" icon="close" label="Close self-view" onPress={props.close} />
    </View>
  );
}

interface CornerProps {
  side: 'left' | 'right';
  icon: IconName;
  label: string;
  onPress(): void;
}
const Corner = ({ icon, label, onPress, side }: CornerProps): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    onPress={onPress}
    style={({ pressed }) => [styles.corner, { [side]: 4 }, pressed && styles.pressed]}
  >
    <TouchMargin by={6} />
    <Icon name={icon} size={16} color="white" />
  </Pressable>
);

const styles = StyleSheet.create({
  frame: { position: 'absolute', borderRadius: 12, boxShadow: '0 4px 14px rgba(0, 0, 0, 0.5)' },
  picture: { ...StyleSheet.absoluteFill, borderRadius: 12, overflow: 'hidden', backgroundColor: '#1B1E22' },
  corner: {
    position: 'absolute',
    top: 4,
    width: 26,
    height: 26,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 13,
    backgroundColor: 'rgba(0, 0, 0, 0.55)',
  },
  pressed: { opacity: 0.6 },
});
