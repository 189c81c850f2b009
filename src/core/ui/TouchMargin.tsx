import type { ReactElement } from 'react';
import { View } from 'react-native';

/** First in a small button: takes the finger that lands beside it. In a browser, `hitSlop` does nothing. */
export const TouchMargin = ({ by }: { by: number }): ReactElement => (
  <View style={{ position: 'absolute', inset: -by }} />
);
