import { type Measures, pinchZoom, clampZoom, type Point, type Zoom } from './zoom';

export interface Finger extends Point {
  id: string;
}

/** So far a finger may slip while it taps. */
const SLIP = 10;

const distance = ([one, other]: readonly Finger[]): number =>
  one && other ? Math.hypot(one.x - other.x, one.y - other.y) : 0;
const whichOf = (fingers: readonly Finger[]): string => fingers.map(({ id }) => id).join(' ');

/** What the fingers on a picture do, from the first that comes down to the last that goes up. */
export class Fingers {
  private readonly first: Finger;
  private isTap: boolean;
  /** The present movement: another one begins whenever a finger comes or goes, so that nothing jumps. */
  private base: { fingers: readonly Finger[]; zoom: Zoom };

  constructor(fingers: readonly [Finger, ...Finger[]], zoom: Zoom) {
    this.first = fingers[0];
    this.isTap = fingers.length === 1;
    this.base = { fingers, zoom };
  }

  /** Also for one that comes or goes without moving. Answers where the picture is now. */
  follow(fingers: readonly Finger[], zoom: Zoom, measures: Measures): Zoom {
    const [finger] = fingers;
    if (!finger) return zoom;
    const slip = Math.max(Math.abs(finger.x - this.first.x), Math.abs(finger.y - this.first.y));
    if (fingers.length > 1 || slip > SLIP) this.isTap = false;
    if (whichOf(fingers) !== whichOf(this.base.fingers)) {
      this.base = { fingers, zoom };
      return zoom;
    }
    const { fingers: before, zoom: start } = this.base;
    const [one, other] = before as [Finger, Finger?];
    if (!other) return clampZoom({ ...start, x: start.x + finger.x - one.x, y: start.y + finger.y - one.y }, measures);
    if (!distance(before) || !distance(fingers)) return zoom;
    const middle = { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 };
    return pinchZoom(start, distance(fingers) / distance(before), middle, measures);
  }

  /** Null when it was more than a tap. */
  get tapped(): Point | null {
    return this.isTap ? { x: this.first.x, y: this.first.y } : null;
  }
}
