import { useRef, useState } from 'react';
import type { GestureResponderEvent, GestureResponderHandlers } from 'react-native';
import type { Point } from './zoom';

export interface Area {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** As near as the area allows: a phone that was turned has another one. The upper left wins where there is no room. */
export const keepIn = ({ bottom, left, right, top }: Area, { x, y }: Point): Point => ({
  x: Math.max(left, Math.min(x, right)),
  y: Math.max(top, Math.min(y, bottom)),
});

export interface DragOptions {
  /** Where the upper left corner may be. */
  area: Area;
  /** Until somebody has moved it. */
  home: Point;
  /** Its owner keeps it while the thing is away. */
  place: Point | null;
  setPlace(place: Point): void;
  /** What lies inside keeps its taps up to here. */
  slip: number;
}

/** Something small over the picture that people push out of the way. */
export function useDragged({ area, home, place, setPlace, slip }: DragOptions): {
  at: Point;
  touches: GestureResponderHandlers;
} {
  const [dragged, setDragged] = useState<Point | null>(null);
  const start = useRef<{ finger: Point; at: Point } | null>(null);
  const at = keepIn(area, dragged ?? place ?? home);
  const fingerOf = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent): Point => ({ x: pageX, y: pageY });

  /** Only looks: the touch belongs to what it has met, until it moves. */
  const touched = (event: GestureResponderEvent): boolean => {
    start.current = { finger: fingerOf(event), at };
    return false;
  };
  const isMoving = (event: GestureResponderEvent): boolean => {
    if (!start.current) return false;
    const { finger } = start.current;
    const { x, y } = fingerOf(event);
    return Math.max(Math.abs(x - finger.x), Math.abs(y - finger.y)) > slip;
  };
  const move = (event: GestureResponderEvent): void => {
    if (!start.current) return;
    const { at: from, finger } = start.current;
    const { x, y } = fingerOf(event);
    setDragged(keepIn(area, { x: from.x + x - finger.x, y: from.y + y - finger.y }));
  };
  const end = (): void => {
    start.current = null;
    if (dragged) setPlace(dragged);
    setDragged(null);
  };
  return {
    at,
    touches: {
      onStartShouldSetResponderCapture: touched,
      onMoveShouldSetResponderCapture: isMoving,
      onResponderMove: move,
      onResponderRelease: end,
      onResponderTerminate: end,
      onResponderTerminationRequest: () => false,
    },
  };
}
