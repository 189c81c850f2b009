import type { Insets } from '../../platform/app';

export interface FrameFacts {
  insets: Insets;
  windowHeight: number;
  isLandscape: boolean;
  isFolded: boolean;
  /** A call's video fills the screen. */
  fullscreen: boolean;
}

export interface FrameMargins {
  marginTop?: number;
  marginBottom?: number;
  marginLeft?: number;
  marginRight?: number;
  height?: number;
}

/** New Androids draw the app under the system's bars: the frame keeps clear of them, except for a call's video. */
export function frameMargins({ insets, windowHeight, isLandscape, isFolded, fullscreen }: FrameFacts): FrameMargins {
  const { bottom, left, right, top } = insets;
  if (fullscreen) return isLandscape ? { marginTop: 0 } : { marginTop: 0, height: windowHeight + top + bottom };
  // Its screens keep clear of the lower bar themselves.
  if (isFolded) return { marginTop: top };
  return isLandscape
    ? { marginTop: top, marginLeft: left, marginRight: right }
    : { marginTop: top, marginBottom: bottom };
}
