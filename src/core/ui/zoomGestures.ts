import type { WindowSize } from '../../platform/app';

export interface Touch {
  x: number;
  y: number;
}

/** How large a picture is drawn, and how far it was moved from the middle. */
export interface Place {
  scale: number;
  x: number;
  y: number;
}

/** A picture in somebody's fingers: where it was, and where they were. */
export interface Hold {
  place: Place;
  touches: readonly Touch[];
}

export const atRest: Place = { scale: 1, x: 0, y: 0 };

const LARGEST = 6;
/** A finger never keeps quite still. */
const TAP = 8;

const between = (scale: number): number => Math.min(LARGEST, Math.max(1, scale));
const middle = (touches: readonly Touch[]): Touch => ({
  x: touches.reduce((sum, { x }) => sum + x, 0) / touches.length,
  y: touches.reduce((sum, { y }) => sum + y, 0) / touches.length,
});
const spread = ([a, b]: readonly Touch[]): number => (a && b ? Math.max(1, Math.hypot(a.x - b.x, a.y - b.y)) : 1);

/** Two fingers enlarge a picture, and any number of them moves it. */
export function held({ place, touches }: Hold, now: readonly Touch[]): Place {
  const [from, to] = [middle(touches), middle(now)];
  const scale = between((place.scale * spread(now)) / spread(touches));
  return { scale, x: place.x + to.x - from.x, y: place.y + to.y - from.y };
}

/** By a computer's wheel. */
export function zoomedAt(place: Place, wheel: number): Place {
  const scale = between(place.scale * Math.exp(-wheel / 400));
  return scale === 1 ? atRest : { ...place, scale };
}

/** What was meant, or where the picture comes to rest. `from`: where it was when the first finger came down. */
export function whereLetGo(
  { scale, x, y }: Place,
  from: Place,
  { height, width }: WindowSize,
): 'tap' | 'close' | 'next' | 'previous' | Place {
  if (scale === from.scale && Math.hypot(x - from.x, y - from.y) < TAP) return 'tap';
  if (scale > 1) {
    const [farX, farY] = [((scale - 1) * width) / 2, ((scale - 1) * height) / 2];
    return { scale, x: Math.max(-farX, Math.min(x, farX)), y: Math.max(-farY, Math.min(y, farY)) };
  }
  if (y > height / 6 && y > Math.abs(x)) return 'close';
  if (Math.abs(x) > width / 5) return x < 0 ? 'next' : 'previous';
  return atRest;
}
