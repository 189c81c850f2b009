export interface BarSizes {
  height: number;
  icon: number;
  avatar: number;
  title: number;
  subtitle: number;
}

/** In points. A folded phone has little height to spare. */
export function barSizes(isFolded: boolean, isTablet: boolean): BarSizes {
  const height = isFolded ? 44 : isTablet ? 90 : 60;
  const texts = isTablet ? { title: 24, subtitle: 16 } : { title: 16, subtitle: 12 };
  return { height, icon: isTablet && !isFolded ? 32 : 18, avatar: Math.round((40 * height) / 60), ...texts };
}
