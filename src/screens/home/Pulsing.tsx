import { type ReactElement, type ReactNode, useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';

const HALF_MS = 700;
const DIMMED = 0.35;

/** Fades in and out for as long as it is there, and not still. */
export function Pulsing({ children, isStill = false }: { children: ReactNode; isStill?: boolean }): ReactElement {
  const [opacity] = useState(() => new Animated.Value(1));
  useEffect(() => {
    if (isStill) return opacity.setValue(1);
    const fade = (toValue: number): Animated.CompositeAnimation =>
      Animated.timing(opacity, { toValue, duration: HALF_MS, easing: Easing.inOut(Easing.sin), useNativeDriver: true });
    const pulse = Animated.loop(Animated.sequence([fade(DIMMED), fade(1)]));
    pulse.start();
    return () => pulse.stop();
  }, [isStill, opacity]);
  return <Animated.View style={{ opacity }}>{children}</Animated.View>;
}
