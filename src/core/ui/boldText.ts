import type { MD3Theme } from 'react-native-paper';
import { phone } from '../../platform/phone';

type Fonts = MD3Theme['fonts'];
type Font = { fontFamily?: string; fontWeight?: string | number };

/** What the phone's "bold text" setting adds to every weight; nothing for a value that makes no sense. */
export const weightBump = (adjustment: unknown): number =>
  typeof adjustment === 'number' && adjustment >= 1 && adjustment <= 1000 ? Math.min(adjustment, 500) : 0;

export function bolder(weight: string | number | undefined, bump: number): string {
  const base = weight === 'bold' ? 700 : Number.parseInt(String(weight), 10) || 400;
  return String(Math.min(900, Math.max(100, 100 * Math.round((base + bump) / 100))));
}

/** The system's own font has every weight, the named sans-serif ones do not. */
export function boldenedFont<Given extends Font>({ fontFamily, ...font }: Given, bump: number): Font {
  const family = fontFamily?.startsWith('sans-serif') ? {} : { fontFamily };
  return { ...font, ...family, fontWeight: bolder(font.fontWeight, bump) };
}

/** Emphasised texts have a weight of their own, and must not end as the thinnest ones. */
const MOST_BUMP = 200;

export function withBoldText(fonts: Fonts): Fonts {
  const bump = Math.min(MOST_BUMP, weightBump(phone.modules.NuvraBridge?.getSystemFontWeightAdjustment()));
  if (bump === 0) return fonts;
  return Object.fromEntries(Object.entries(fonts).map(([name, font]) => [name, boldenedFont(font, bump)])) as Fonts;
}
