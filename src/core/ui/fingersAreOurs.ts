import type { ViewStyle } from 'react-native';

/** For what people drag or zoom: else a browser scrolls or zooms the page with it. */
export const fingersAreOurs = { touchAction: 'none' } as ViewStyle;
