import { type ReactElement, type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { type NativeScrollEvent, type NativeSyntheticEvent, ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '../../core/ui/Icon';
import { getModalColors } from '../../core/ui/paperTheme';
import { useWindowSize } from '../../core/ui/screen';
import { type PullDown, usePullDown } from './usePullDown';

/** Lines beyond both edges that are ready before they come into view. */
const AHEAD = 8;
/** It moves on by so many at a time: each move costs a layout and a painting. */
const STEP = 4;
/** Above the first line. */
const TOP = 6;

export interface VirtualGridProps<Item> {
  items: readonly Item[];
  columns: number;
  /** With the space below it. */
  lineHeight: number;
  /** Free below the last line. */
  bottomSpace: number;
  /** What the items are about. Each topic keeps its place, and a new one begins at the top. */
  topic: string;
  /** How many items lie above the view, by topic. */
  places: Map<string, number>;
  /** As wide as a column. */
  renderItem(item: Item): ReactNode;
  onPullDown(): void;
}

/** Scrolls through thousands of items of one height, of which only those near the view exist. */
export function VirtualGrid<Item>(props: VirtualGridProps<Item>): ReactElement {
  const { bottomSpace, columns, items, lineHeight, places, renderItem, topic } = props;
  const { height } = useWindowSize();
  const above = (): number => (places.get(topic) ?? 0) / columns;
  const here = (): { topic: string; passed: number } => ({ topic, passed: STEP * Math.floor(above() / STEP) });
  const [{ passed, topic: shown }, setView] = useState(here);
  if (shown !== topic) setView(here());
  const list = useRef<ScrollView>(null);
  const offset = useRef(0);
  const goBack = useEffectEvent(() => {
    const y = above() * lineHeight;
    if (y !== offset.current) list.current?.scrollTo({ y, animated: false });
  });
  useLayoutEffect(() => goBack(), [topic]);
  const pull = usePullDown(() => above() === 0, props.onPullDown);

  const lines = Math.ceil(items.length / columns);
  const first = Math.max(0, Math.min(passed, lines) - AHEAD);
  const end = Math.min(lines, passed + Math.ceil(height / lineHeight) + STEP + AHEAD);
  const scrolled = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>): void => {
    offset.current = Math.max(0, nativeEvent.contentOffset.y);
    places.set(topic, (offset.current / lineHeight) * columns);
    if (here().passed !== passed) setView(here());
  };
  return (
    <View style={styles.frame}>
      <PullSign {...pull} />
      <ScrollView
        ref={list}
        {...pull.touches}
        onScroll={scrolled}
        scrollEventThrottle={1}
        keyboardShouldPersistTaps="handled"
        style={pull.distance > 0 && { transform: [{ translateY: pull.distance }] }}
        contentContainerStyle={[
          styles.items,
          { paddingTop: TOP + first * lineHeight, paddingBottom: bottomSpace + (lines - end) * lineHeight },
        ]}
      >
        {items.slice(first * columns, end * columns).map(renderItem)}
      </ScrollView>
    </View>
  );
}

function PullSign({ distance, isFarEnough }: PullDown): ReactElement | null {
  const { link, textSecondary } = getModalColors();
  if (distance === 0) return null;
  return (
    <View style={[styles.sign, { height: distance }]}>
      <Icon name={isFarEnough ? 'refresh' : 'arrow-down'} size={24} color={isFarEnough ? link : textSecondary} />
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { flex: 1, minHeight: 0, overflow: 'hidden' },
  items: { flexDirection: 'row', flexWrap: 'wrap', alignContent: 'flex-start', paddingHorizontal: 4 },
  sign: { position: 'absolute', top: 0, left: 0, right: 0, alignItems: 'center', justifyContent: 'center' },
});
