import { type ReactElement, useRef, useState } from 'react';
import { type ScrollViewProps, StyleSheet, View } from 'react-native';
import { useModalColors } from './paperTheme';

/** Half a line out of sight is nothing to scroll for. */
const SLACK = 8;

type Followed = 'onContentSizeChange' | 'onLayout' | 'onScroll' | 'scrollEventThrottle';

interface LowerEdge {
  /** For the list that scrolls. */
  follow: Required<Pick<ScrollViewProps, Followed>>;
  /** Drawn after the list, in the same frame: there while the list goes on below. */
  shadow: ReactElement | null;
}

/** Says of a list in a dialog or a menu that it doesn't end where it is cut off. */
export function useLowerEdge(): LowerEdge {
  const { isDark } = useModalColors();
  const measures = useRef({ view: 0, content: 0, scrolled: 0 });
  const [goesOn, setGoesOn] = useState(false);
  const measured = (change: Partial<typeof measures.current>): void => {
    const { content, scrolled, view } = Object.assign(measures.current, change);
    setGoesOn(content - view - scrolled > SLACK);
  };
  return {
    follow: {
      scrollEventThrottle: 100,
      onLayout: ({ nativeEvent }) => measured({ view: nativeEvent.layout.height }),
      onContentSizeChange: (_width, content) => measured({ content }),
      onScroll: ({ nativeEvent }) => measured({ scrolled: nativeEvent.contentOffset.y }),
    },
    shadow: goesOn ? <View style={[styles.edge, isDark ? styles.nightShadow : styles.shadow]} /> : null,
  };
}

const styles = StyleSheet.create({
  edge: { position: 'absolute', left: 12, right: 12, bottom: 0, pointerEvents: 'none' },
  shadow: { boxShadow: '0 0 14px 3px rgba(0,0,0,0.35)' },
  nightShadow: { boxShadow: '0 0 16px 6px rgba(0,0,0,0.9)' },
});
