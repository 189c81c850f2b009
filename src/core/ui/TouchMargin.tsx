import type { ReactElement } from 'react';
import { View } from 'react-native';

/**
 * First in a small button: takes the finger that lands beside it, up to half the way to the next button. What follows it
 * that close would lie on top: then the button, or its row, needs `zIndex: 1`. In a browser, `hitSlop` does nothing.
 */
export const TouchMargin = ({ by }: { by: number }): ReactElement => (
  <View style={{ position: 'absolute', inset: -by }} />
);
