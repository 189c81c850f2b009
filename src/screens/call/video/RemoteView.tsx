import { type ReactElement, type ReactNode, useRef, useState } from 'react';
import { type GestureResponderEvent, type LayoutChangeEvent, Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import { StreamView } from '../../../core/ui/StreamView';
import { fingersAreOurs } from '../../../core/ui/fingersAreOurs';
import type { IconName } from '../../../core/ui/icons';
import { type Finger, Fingers } from './Fingers';
import { clampZoom, MAX_ZOOM, type Measures, type Point, type Size, stepZoom, toPicture, toView, whole } from './zoom';

export interface RemoteViewProps {
  stream: MediaStream | null;
  fit: 'cover' | 'contain';
  mirror: boolean;
  /** It is a screen: people look at it closely. */
  isScreen: boolean;
  /** What they have pointed at and the other side has seen, in fractions of the picture. */
  ring: Point | null;
  /** A tap points, and says where in the picture; null for one beside it. Without it, a tap only taps. */
  onPoint: ((place: Point | null) => void) | null;
  onTap(): void;
  /** Over the picture, and never in the way of a finger. */
  children?: ReactNode;
}

/** The large picture of a call. All that fingers do to it stays in here: nothing else is drawn again. */
export function RemoteView(props: RemoteViewProps): ReactElement {
  const { children, fit, isScreen, mirror, onPoint, onTap, ring, stream } = props;
  const layer = useRef<View>(null);
  const corner = useRef<Point>({ x: 0, y: 0 });
  const fingers = useRef<Fingers | null>(null);
  const [measures, setMeasures] = useState<Measures>({ view: { width: 0, height: 0 }, picture: null });
  const [zoom, setZoom] = useState(whole);
  const [wasScreen, setWasScreen] = useState(isScreen);
  if (isScreen !== wasScreen) {
    setWasScreen(isScreen);
    setZoom(whole);
  }

  const measured = (change: Partial<Measures>): void => {
    const next = { ...measures, ...change };
    setMeasures(next);
    setZoom((present) => clampZoom(present, next));
  };
  const laidOut = ({ nativeEvent: { layout } }: LayoutChangeEvent): void => {
    layer.current?.measureInWindow((x, y) => (corner.current = { x, y }));
    const { height, width } = layout;
    if (width && height && !isSame(measures.view, layout)) measured({ view: { width, height } });
  };
  const seenAs = (picture: Size): void => {
    if (picture.width && picture.height && !isSame(measures.picture, picture)) measured({ picture });
  };

  const follow = (event: GestureResponderEvent): void => {
    const present = fingersOf(event, corner.current, measures.view);
    const moved = fingers.current?.follow(present, zoom, measures);
    if (moved && isScreen && moved !== zoom) setZoom(moved);
  };
  const begin = (event: GestureResponderEvent): void => {
    const [first, ...others] = fingersOf(event, corner.current, measures.view);
    fingers.current = first ? new Fingers([first, ...others], zoom) : null;
  };
  const end = (): void => {
    const tapped = fingers.current?.tapped;
    fingers.current = null;
    if (!tapped) return;
    if (onPoint) onPoint(measures.view.width ? toPicture(tapped, zoom, measures) : null);
    else onTap();
  };

  const { height, width } = measures.view;
  const { scale, x, y } = zoom;
  const larger = {
    width: width * scale,
    height: height * scale,
    left: (-width * (scale - 1)) / 2 + x,
    top: (-height * (scale - 1)) / 2 + y,
  };
  return (
    <View style={styles.whole}>
      <View style={[styles.picture, scale > 1 ? larger : StyleSheet.absoluteFill]}>
        <StreamView stream={stream} fit={fit} mirror={mirror} onSize={seenAs} />
      </View>
      <View
        ref={layer}
        role="img"
        aria-label={isScreen ? 'Shared screen' : 'Video'}
        style={[StyleSheet.absoluteFill, fingersAreOurs]}
        onLayout={laidOut}
        onStartShouldSetResponder={() => true}
        onMoveShouldSetResponder={() => true}
        onResponderTerminationRequest={() => true}
        onResponderGrant={begin}
        onResponderStart={follow}
        onResponderMove={follow}
        onResponderEnd={follow}
        onResponderRelease={end}
        onResponderTerminate={() => (fingers.current = null)}
      />
      {ring && width ? <Ring {...toView(ring, zoom, measures)} /> : null}
      <View style={styles.untouched}>{children}</View>
      {isScreen ? (
        <View role="toolbar" aria-label="Zoom" style={styles.zoom}>
          <ZoomButton
            icon="magnify-plus-outline"
            label="Zoom in"
            isDisabled={scale >= MAX_ZOOM}
            onPress={() => setZoom(stepZoom(zoom, 0.5, measures))}
          />
          {scale > 1 ? (
            <Pressable role="button" aria-label="Reset zoom" onPress={() => setZoom(whole)} style={styles.factor}>
              <Text style={styles.factorText}>{Math.round(scale * 10) / 10}×</Text>
            </Pressable>
          ) : null}
          <ZoomButton
            icon="magnify-minus-outline"
            label="Zoom out"
            isDisabled={scale <= 1}
            onPress={() => setZoom(stepZoom(zoom, -0.5, measures))}
          />
        </View>
      ) : null}
    </View>
  );
}

interface ZoomButtonProps {
  icon: IconName;
  label: string;
  isDisabled: boolean;
  onPress(): void;
}
const ZoomButton = ({ icon, isDisabled, label, onPress }: ZoomButtonProps): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    disabled={isDisabled}
    onPress={onPress}
    style={({ pressed }) => [styles.zoomButton, pressed && styles.pressed, isDisabled && styles.disabled]}
  >
    <Icon name={icon} size={26} color="white" />
  </Pressable>
);

/** The other side has seen what was pointed at. */
const Ring = ({ x, y }: Point): ReactElement => (
  <View role="img" aria-label="Seen" style={[styles.ring, { left: x - RING / 2, top: y - RING / 2 }]} />
);

const isSame = (one: Size | null, other: Size): boolean => one?.width === other.width && one.height === other.height;

/** Only those on the picture: others may rest on the controls. */
const fingersOf = ({ nativeEvent }: GestureResponderEvent, corner: Point, { height, width }: Size): Finger[] =>
  nativeEvent.touches
    .map(({ identifier, pageX, pageY }) => ({ id: String(identifier), x: pageX - corner.x, y: pageY - corner.y }))
    .filter(({ x, y }) => !width || (x >= 0 && x <= width && y >= 0 && y <= height));

const RING = 22;

const styles = StyleSheet.create({
  whole: { ...StyleSheet.absoluteFill, overflow: 'hidden' },
  picture: { position: 'absolute' },
  untouched: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  ring: {
    position: 'absolute',
    width: RING,
    height: RING,
    borderWidth: 3,
    borderRadius: RING / 2,
    borderColor: '#4CAF50',
    backgroundColor: 'rgba(76, 175, 80, 0.35)',
    pointerEvents: 'none',
  },
  zoom: {
    position: 'absolute',
    top: '30%',
    right: 6,
    alignItems: 'center',
    borderRadius: 24,
    backgroundColor: 'rgba(0, 0, 0, 0.6)',
  },
  zoomButton: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.6 },
  disabled: { opacity: 0.35 },
  factor: { minWidth: 48, paddingVertical: 8, alignItems: 'center' },
  factorText: { color: 'white', fontSize: 14, lineHeight: 18, fontWeight: '600' },
});
