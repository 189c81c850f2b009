import type { ReactElement } from 'react';
import { View } from 'react-native';
import { useModalColors } from './paperTheme';

/** A line between parts of a dialog. The palette's own divider can't be seen on a dialog's ground at night. */
export function Separator(): ReactElement {
  const { isDark, divider } = useModalColors();
  return <View role="separator" style={{ height: 1, backgroundColor: isDark ? 'rgba(255,255,255,0.22)' : divider }} />;
}
