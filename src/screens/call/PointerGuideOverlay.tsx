import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';
import { useWindowSize } from '../../core/ui/screen';
import { timestampedLog } from '../../foundation/log';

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
  const [{ opacity, pulse }] = useState(() => ({ pulse: new Animated.Value(0), opacity: new Animated.Value(1) }));
  const done = useEffectEvent(onDone);
  useEffect(() => {
    timestampedLog('[pointer] overlay pulse START id=', point.id);
    pulse.setValue(0);
    opacity.setValue(1);
    const once = Animated.timing(pulse, {
      toValue: 1,
      duration: PULSE_MS,
      easing: Easing.out(Easing.quad),
      useNativeDriver: true,
    });
    const fade = Animated.timing(opacity, { toValue: 0, duration: FADE_MS, useNativeDriver: true });
    const marker = Animated.sequence([Animated.loop(once, { iterations: 2 }), fade]);
    marker.start(({ finished }) => finished && done());
    return () => marker.stop();
  }, [point.id, pulse, opacity]);

  const ring = {
    opacity: pulse.interpolate({ inputRange: [0, 1], outputRange: [0.9, 0] }),
    transform: [{ scale: pulse.interpolate({ inputRange: [0, 1], outputRange: [0.6, 2.3] }) }],
  };
  return (
    <View style={styles.layer}>
      <Animated.View
        role="img"
        aria-label="The other side points here"
        style={[styles.marker, { left: point.x * width - SIZE / 2, top: point.y * height - SIZE / 2, opacity }]}
      >
        <Animated.View style={[styles.ring, ring]} />
        <View style={styles.dot} />
      </Animated.View>
    </View>
  );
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
