import { useModalColors } from '../paperTheme';

const GREEN = 'rgba(0, 200, 90, 0.95)';
const AMBER = 'rgba(230, 180, 0, 0.95)';
const RED = 'rgba(220, 30, 30, 0.95)';

/** For a share of full scale. */
export function levelColor(share: number): string {
  if (share < 0.6) return GREEN;
  return share < 0.85 ? AMBER : RED;
}

export interface ScaleColors {
  baseline: string;
  tick: string;
  text: string;
}

const night: ScaleColors = {
  baseline: 'rgba(255,255,255,0.18)',
  tick: 'rgba(255,255,255,0.35)',
  text: 'rgba(255,255,255,0.7)',
};
const day: ScaleColors = { baseline: 'rgba(0,0,0,0.22)', tick: 'rgba(0,0,0,0.40)', text: 'rgba(0,0,0,0.7)' };

export const useScaleColors = (): ScaleColors => (useModalColors().isDark ? night : day);
