import { useRef, useState } from 'react';
import type { GestureResponderEvent } from 'react-native';

/** In points, as far as the list follows the finger. */
const FAR_ENOUGH = 56;
const FARTHEST = 80;

type Touch = (event: GestureResponderEvent) => void;

export interface PullDown {
  /** How far the list is down. */
  distance: number;
  /** To let go now asks for news. */
  isFarEnough: boolean;
  touches: Record<'onTouchStart' | 'onTouchMove' | 'onTouchEnd' | 'onTouchCancel', Touch>;
}

/** A list that is pulled down at its top and let go asks for news. It goes back to its place at once. */
export function usePullDown(isAtTop: () => boolean, pulled: () => void): PullDown {
  const [distance, setDistance] = useState(0);
  const start = useRef<number | null>(null);
  const isFarEnough = distance >= FAR_ENOUGH;
  const letGo = (): void => {
    start.current = null;
    setDistance(0);
  };
  return {
    distance,
    isFarEnough,
    touches: {
      onTouchStart(event) {
        start.current = isAtTop() ? heightOf(event) : null;
      },
      onTouchMove(event) {
        if (start.current !== null) setDistance(Math.min(FARTHEST, Math.max(0, (heightOf(event) - start.current) / 2)));
      },
      onTouchEnd() {
        if (isFarEnough) pulled();
        letGo();
      },
      onTouchCancel: letGo,
    },
  };
}

const heightOf = ({ nativeEvent }: GestureResponderEvent): number => nativeEvent.touches[0]?.pageY ?? 0;
