import type { Os } from '../platform/device';
import type { WindowSize } from '../platform/app';
import type { ScreenState } from './screenState';

export type Layout = Pick<ScreenState, 'orientation' | 'isTablet' | 'Width_Layout' | 'Height_Layout'>;

/** In points, across the shorter side. */
const TABLET_FROM = 450;
const shorterSide = ({ width, height }: WindowSize): number => Math.min(width, height);

/** A folded phone is always held upright, and one that may still turn out to be folded is no tablet. */
export const layoutFor = (size: WindowSize, isFolded: boolean | null): Layout => ({
  orientation: size.width > size.height && isFolded !== true ? 'landscape' : 'portrait',
  isTablet: isFolded === false && shorterSide(size) >= TABLET_FROM,
  Width_Layout: Math.round(size.width),
  Height_Layout: Math.round(size.height),
});

/** Until the phone has told, an Android phone of a phone's width counts as folded. */
export const looksFolded = (isFolded: boolean | null, os: Os, size: WindowSize): boolean =>
  isFolded ?? (os === 'android' && shorterSide(size) > 0 && shorterSide(size) < TABLET_FROM);
