import { type ReactElement, type ReactNode, useEffect, useState } from 'react';
import { Animated, type StyleProp, type ViewStyle } from 'react-native';

const FAINT = 0.35;
const HALF_MS = 600;
const FADE_BACK_MS = 150;

interface PulsingViewProps {
  active: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** Calls for attention for as long as it lasts: a closed microphone, a radio on the air. */
export function PulsingView({ active, children, style }: PulsingViewProps): ReactElement {
  const [opacity] = useState(() => new Animated.Value(1));
  useEffect(() => {
    if (!active) return;
    const step = (toValue: number, duration: number): Animated.CompositeAnimation =>
      Animated.timing(opacity, { toValue, duration, useNativeDriver: false });
    const pulse = Animated.loop(Animated.sequence([step(FAINT, HALF_MS), step(1, HALF_MS)]));
    pulse.start();
    return () => {
      pulse.stop();
      step(1, FADE_BACK_MS).start();
    };
  }, [active, opacity]);
  return <Animated.View style={[style, { opacity }]}>{children}</Animated.View>;
}
