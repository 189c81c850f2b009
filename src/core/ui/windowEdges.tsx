import { createContext, type ReactElement, type ReactNode, useContext } from 'react';
import { type StyleProp, StyleSheet, View, type ViewProps, type ViewStyle } from 'react-native';
import type { Insets } from '../../platform/app';

const none: Insets = { top: 0, right: 0, bottom: 0, left: 0 };

export interface WindowEdges {
  /** From here to the edges of the window: screens begin clear of the system's bars and of the camera. */
  outside: Insets;
  /** How much of the window those cover. */
  covered: Insets;
}

export const WindowEdgesContext = createContext<WindowEdges>({ outside: none, covered: none });
export const useWindowEdges = (): WindowEdges => useContext(WindowEdgesContext);

interface EdgeToEdgeProps extends Pick<ViewProps, 'role' | 'aria-label'> {
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** Fills the whole window, as pictures do. What lies on it keeps clear of what is covered. */
export function EdgeToEdge({ style, children, ...view }: EdgeToEdgeProps): ReactElement {
  const { covered, outside } = useWindowEdges();
  const place = { top: -outside.top, right: -outside.right, bottom: -outside.bottom, left: -outside.left };
  return (
    <View role="main" {...view} style={[styles.whole, place, style]}>
      <WindowEdgesContext value={{ covered, outside: none }}>{children}</WindowEdgesContext>
    </View>
  );
}

const styles = StyleSheet.create({ whole: { position: 'absolute' } });
