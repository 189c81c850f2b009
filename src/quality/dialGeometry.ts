export interface Half {
  x: number;
  y: number;
}

/** 0 is the left end of a half circle, 90 its top, 180 the right end. */
export function polar(angle: number, radius: number, centre: Half = { x: 41.5, y: 44 }): Half {
  const turn = (Math.PI * (180 - angle)) / 180;
  return { x: centre.x + radius * Math.cos(turn), y: centre.y - radius * Math.sin(turn) };
}

const at = ({ x, y }: Half): string => `${x.toFixed(2)} ${y.toFixed(2)}`;

export function arcPath(from: number, to: number, radius: number, centre?: Half): string {
  const isLarge = to - from > 180 ? 1 : 0;
  return `M ${at(polar(from, radius, centre))} A ${radius} ${radius} 0 ${isLarge} 1 ${at(polar(to, radius, centre))}`;
}

/** Where a needle stands on its scale. */
export const angleOf = (value: number, max: number): number => (Math.min(max, Math.max(0, value)) / max) * 180;

export const GREEN = '#2ecc71';
export const ORANGE = '#e67e22';
export const RED = '#e74c3c';
/** By how bad it is. */
export const bandColors = [GREEN, ORANGE, RED] as const;
