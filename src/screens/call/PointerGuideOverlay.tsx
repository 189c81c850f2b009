import { memo, type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';
import { useWindowSize } from '../../core/ui/screen';
import { timestampedLog } from '../../foundation/log';
import { phone } from '../../platform/phone';

const SIZE = 52;
const PULSE_MS = 380;
const FADE_MS = 200;

export interface PointerGuideOverlayProps {
  /** In fractions of the window; another id is another tap. */
  point: { x: number; y: number; id: number };
  onDone(): void;
}

/** Shows where the other side points, where the phone itself doesn't: two pulses, and it is gone. */
export function PointerGuideOverlay({ onDone, point }: PointerGuideOverlayProps): ReactElement {
  const { height, width } = useWindowSize();
  const done = useEffectEvent(onDone);
  useEffect(() => {
    timestampedLog('[pointer] overlay pulse START id=', point.id);
    const timer = phone.timers.after(2 * PULSE_MS + FADE_MS, () => done());
    return () => phone.timers.cancel(timer);
  }, [point.id]);
  return (
    <View style={styles.layer}>
      <View
        role="img"
        aria-label="The other side points here"
        style={[styles.marker, { left: point.x * width - SIZE / 2, top: point.y * height - SIZE / 2 }]}
      >
        <Marker key={point.id} />
      </View>
    </View>
  );
}

/** Drawn once: a value whose view is drawn again stands still. */
const Marker = memo(function Marker(): ReactElement {
  const [{ dot, marker, ring }] = useState(pulseTwice);
  useEffect(() => {
    marker.start();
    return () => marker.stop();
  }, [marker]);
  return (
    <Animated.View style={[styles.marker, dot]}>
      <Animated.View style={[styles.ring, ring]} />
      <View style={styles.dot} />
    </Animated.View>
  );
});

interface Pulses {
  marker: Animated.CompositeAnimation;
  dot: object;
  ring: object;
}

function pulseTwice(): Pulses {
  const [pulse, opacity] = [new Animated.Value(0), new Animated.Value(1)];
  const to = (value: Animated.Value, toValue: number, duration: number): Animated.CompositeAnimation =>
    Animated.timing(value, { toValue, duration, easing: Easing.out(Easing.quad), useNativeDriver: true });
  return {
    marker: Animated.sequence([
      to(pulse, 1, PULSE_MS),
      to(pulse, 0, 0),
      to(pulse, 1, PULSE_MS),
      to(opacity, 0, FADE_MS),
    ]),
    dot: { opacity },
    ring: {
      opacity: pulse.interpolate({ inputRange: [0, 1], outputRange: [0.9, 0] }),
      transform: [{ scale: pulse.interpolate({ inputRange: [0, 1], outputRange: [0.6, 2.3] }) }],
    },
  };
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, zIndex: 1000, pointerEvents: 'none' },
  marker: { position: 'absolute', width: SIZE, height: SIZE, alignItems: 'center', justifyContent: 'center' },
  ring: {
    ...StyleSheet.absoluteFill,
    borderWidth: 3,
    borderRadius: SIZE / 2,
    borderColor: '#2196F3',
  },
  dot: { width: 18, height: 18, borderRadius: 9, backgroundColor: 'rgba(33, 150, 243, 0.92)' },
});
