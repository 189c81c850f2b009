import { type ReactElement, type ReactNode, useRef, useState } from 'react';
import {
  FlatList,
  type FlatListProps,
  ScrollView,
  type ScrollViewProps,
  StyleSheet,
  TextInput,
  View,
} from 'react-native';
import { useModalColors } from './paperTheme';

/** Beside the content, in points. */
export const SIDE = 20;
/** Half a line out of sight is nothing to scroll for. */
const SLACK = 8;

/** So many entries that only those in sight are drawn. */
export type DialogList<Item> = Pick<FlatListProps<Item>, 'data' | 'extraData' | 'keyExtractor' | 'renderItem'>;

export interface DialogContentProps<Item> {
  /** In points; without it, as high as the card lets it be. */
  maxHeight: number | undefined;
  /** Below the children. */
  list: DialogList<Item> | undefined;
  children: ReactNode;
}

/** What a dialog is about. It scrolls when it must, and a shadow at its lower edge says that it goes on below. */
export function DialogContent<Item>({ children, list, maxHeight }: DialogContentProps<Item>): ReactElement {
  const { isDark } = useModalColors();
  const measures = useRef({ view: 0, content: 0, scrolled: 0 });
  const [goesOn, setGoesOn] = useState(false);
  const measured = (change: Partial<typeof measures.current>): void => {
    const { content, scrolled, view } = Object.assign(measures.current, change);
    setGoesOn(content - view - scrolled > SLACK);
  };
  const scrolling: ScrollViewProps = {
    style: [styles.scroll, { maxHeight }],
    keyboardShouldPersistTaps: 'handled',
    scrollEventThrottle: 100,
    onLayout: ({ nativeEvent }) => {
      measured({ view: nativeEvent.layout.height });
      keepFieldInSight();
    },
    onContentSizeChange: (_width, content) => measured({ content }),
    onScroll: ({ nativeEvent }) => measured({ scrolled: nativeEvent.contentOffset.y }),
  };
  return (
    <View style={styles.place}>
      {list ? (
        <FlatList {...scrolling} {...list} ListHeaderComponent={<View style={styles.content}>{children}</View>} />
      ) : (
        <ScrollView {...scrolling} contentContainerStyle={styles.content}>
          {children}
        </ScrollView>
      )}
      {goesOn ? <View style={[styles.edge, isDark ? styles.nightShadow : styles.shadow]} /> : null}
    </View>
  );
}

/** The keyboard, or a turn of the phone, leaves less room, and what is being written may be in the part that goes. */
function keepFieldInSight(): void {
  const field = TextInput.State.currentlyFocusedField() as unknown as FocusedField | null; // typed for older phones
  field?.scrollIntoView({ block: 'center' });
}
interface FocusedField {
  scrollIntoView(where: { block: 'center' }): void;
}

const styles = StyleSheet.create({
  place: { flexGrow: 1, flexShrink: 1, minHeight: 0, minWidth: 0, overflow: 'hidden' },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { paddingHorizontal: SIDE, paddingVertical: 10, gap: 12 },
  edge: { position: 'absolute', left: 12, right: 12, bottom: 0, pointerEvents: 'none' },
  shadow: { boxShadow: '0 0 14px 3px rgba(0,0,0,0.35)' },
  nightShadow: { boxShadow: '0 0 16px 6px rgba(0,0,0,0.9)' },
});
