import type { ReactElement, ReactNode } from 'react';
import { FlatList, type FlatListProps, ScrollView, type ScrollViewProps, StyleSheet, View } from 'react-native';
import { keepFieldInSight } from './keepFieldInSight';
import { useLowerEdge } from './useLowerEdge';

/** Beside the content, in points. */
export const SIDE = 20;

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
  const edge = useLowerEdge();
  const scrolling: ScrollViewProps = {
    ...edge.follow,
    style: [styles.scroll, { maxHeight }],
    keyboardShouldPersistTaps: 'handled',
    onLayout: (event) => {
      edge.follow.onLayout(event);
      keepFieldInSight();
    },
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
      {edge.shadow}
    </View>
  );
}

const styles = StyleSheet.create({
  place: { flexGrow: 1, flexShrink: 1, minHeight: 0, minWidth: 0, overflow: 'hidden' },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { paddingHorizontal: SIDE, paddingVertical: 10, gap: 12 },
});
