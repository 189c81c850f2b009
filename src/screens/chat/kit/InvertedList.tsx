import { Component, createRef, type ReactNode, startTransition } from 'react';
import { type HostInstance, ScrollView, StyleSheet, View, type ViewStyle } from 'react-native';
import { Glide } from './Glide';
import { RowHeights, type Span } from './rowHeights';

export interface InvertedListProps<Item> {
  /** The first one stands at the bottom. */
  items: readonly Item[];
  keyOf(item: Item): string;
  renderItem(item: Item, place: number): ReactNode;
  /** Above the last item, and below the first one. */
  top?: ReactNode;
  bottom?: ReactNode;
  /** How far the list is scrolled away from its bottom. */
  onScroll?: ((distance: number) => void) | undefined;
  onDrag?: (() => void) | undefined;
  /** Each time that others come into view. */
  onView?: ((items: readonly Item[]) => void) | undefined;
}

const FIRST_ROWS = 14;
/** Screens that are drawn above and below what is seen, and how little may be left of them until more is drawn. */
const MARGIN = 1;
const LEAST_MARGIN = 0.75;
/** New rows are followed from so near. */
const NEAR_BOTTOM = 80;
/** A row counts as seen from this share on. */
const SEEN_SHARE = 0.2;
/** Where a row comes to stand that was jumped to: in screens, from the upper edge. */
const JUMP_TO = 0.1;

interface RowOnScreen {
  key: string;
  top: number;
}

/** An end of the list, or a row with the height of the screen at which its upper edge is to stand. */
type Goal = 'top' | 'bottom' | RowOnScreen;

interface Place {
  distance: number;
  rows: readonly RowOnScreen[];
}

/**
 * A list that begins at the bottom and draws only the rows around those in view. What is read stays where it is, whatever
 * comes above or below: the scroller counts from its lower end, and what changes below is made up for.
 */
export class InvertedList<Item> extends Component<InvertedListProps<Item>, Span, Place> {
  override state: Span = { first: 0, end: FIRST_ROWS };
  private readonly scroller = createRef<ScrollView>();
  private readonly rows = createRef<View>();
  private readonly heights = new RowHeights();
  private items: readonly Item[] = [];
  /** The rows on the page, the lowest first, and its place: the state is ahead of them while others are being drawn. */
  private drawn: readonly string[] = [];
  private first = 0;
  private inView: readonly Item[] = [];
  /** The last step of a way through rows that are still to be drawn. */
  private lastStep: (() => void) | null = null;
  private readonly glide = new Glide<Goal>((goal) => this.moveTo(goal));

  scrollToBottom(): void {
    this.glideTo('bottom');
  }

  scrollToTop(): void {
    this.glideTo('top');
  }

  scrollToItem(key: string): void {
    const { height, top } = this.frame.getBoundingClientRect();
    const row = { key, top: top + JUMP_TO * height };
    if (this.drawn.includes(key)) return this.glideTo(row);
    this.glide.end();
    this.put(row);
  }

  override componentDidMount(): void {
    this.noteDrawn();
    this.follow();
  }

  override componentWillUnmount(): void {
    this.glide.release();
  }

  override getSnapshotBeforeUpdate(): Place {
    const frame = this.frame.getBoundingClientRect();
    const rows = this.nodes().flatMap((node, place) => {
      const { bottom, top } = node.getBoundingClientRect();
      return bottom > frame.top && top < frame.bottom ? [{ key: this.drawn[place]!, top }] : [];
    });
    return { distance: -this.frame.scrollTop, rows };
  }

  override componentDidUpdate({ items }: InvertedListProps<Item>, _: Span, { distance, rows }: Place): void {
    this.noteDrawn();
    const hasNewest = items[0] !== this.items[0];
    // The browser glides on to where the edge was in the list before.
    if (hasNewest) this.scroller.current!.scrollTo({ y: this.frame.scrollTop, animated: false });
    const { scrollTop } = this.frame;
    if (distance > NEAR_BOTTOM && !this.lastStep) this.keep(rows, items !== this.items);
    const isStopped = hasNewest || this.frame.scrollTop !== scrollTop;
    const isFollowing = hasNewest && distance > 0 && distance <= NEAR_BOTTOM;
    const goal = this.glide.goal ?? (isFollowing ? 'bottom' : null);
    if (isStopped && goal) {
      this.glide.begin(goal);
      this.glide.goOn();
    }
    this.follow();
  }

  override render(): ReactNode {
    const { items, keyOf, renderItem, top, bottom, onDrag } = this.props;
    if (items !== this.items) this.heights.setRows(items.map(keyOf));
    this.items = items;
    const { first, end } = this.span;
    return (
      <ScrollView
        ref={this.scroller}
        style={styles.scroller}
        scrollEventThrottle={1}
        keyboardShouldPersistTaps="handled"
        onLayout={this.scrolled}
        onScroll={this.scrolled}
        {...whenHeld(() => this.glide.end())}
        onTouchMove={onDrag}
      >
        {top}
        <View style={{ height: this.heights.above(end) }} />
        <View ref={this.rows} role="list">
          {items
            .slice(first, end)
            .map((item, place) => (
              <View key={keyOf(item)} role="listitem">
                {renderItem(item, first + place)}
              </View>
            ))
            .reverse()}
        </View>
        <View style={{ height: this.heights.below(first) }} />
        {bottom}
      </ScrollView>
    );
  }

  private readonly scrolled = (): void => {
    this.props.onScroll?.(-this.frame.scrollTop);
    const { goal } = this.glide;
    if (goal && this.isAt(goal)) this.glide.end();
    else if (goal) this.glide.goOn();
    this.follow();
  };

  private get frame(): HostInstance {
    return this.scroller.current!.getNativeScrollRef()!;
  }

  /** The list may have become shorter since. */
  private get span(): Span {
    const count = this.items.length;
    const end = Math.min(this.state.end, count);
    return { first: Math.min(this.state.first, Math.max(0, end - 1)), end };
  }

  /** The rows on the page, the lowest first. */
  private nodes(): HostInstance[] {
    return [...(this.rows.current!.children as unknown as HostInstance[])].reverse();
  }

  private noteDrawn(): void {
    const { first, end } = this.span;
    this.first = first;
    this.drawn = this.heights.keys.slice(first, end);
  }

  private measure(): void {
    this.heights.measured(
      this.first,
      this.nodes().map((node) => node.getBoundingClientRect().height),
    );
  }

  /** Between which heights of the rows the user looks. */
  private view(): { from: number; to: number } {
    const frame = this.frame.getBoundingClientRect();
    const bottom = this.rows.current!.getBoundingClientRect().bottom + this.heights.below(this.first);
    return { from: bottom - frame.bottom, to: bottom - frame.top };
  }

  /** Draws the rows around those in view. */
  private follow(): void {
    this.measure();
    const { from, to } = this.view();
    const screen = to - from;
    if (screen <= 0) return; // not laid out
    const around = (screens: number): Span => this.heights.between(from - screens * screen, to + screens * screen);
    if (this.hasDrawn(around(LEAST_MARGIN))) {
      const { lastStep } = this;
      this.lastStep = null;
      lastStep?.();
      this.report(this.heights.seen(from, to, SEEN_SHARE));
      return;
    }
    const draw = (): void => this.setState(around(MARGIN));
    // A gap can't wait. Rows that nobody sees yet are drawn in between, so that the list goes on gliding.
    if (this.hasDrawn(around(0))) startTransition(draw);
    else draw();
  }

  private hasDrawn({ first, end }: Span): boolean {
    return first >= this.first && end <= this.first + this.drawn.length;
  }

  private report({ first, end }: Span): void {
    const inView = this.items.slice(first, end);
    if (inView.length === this.inView.length && inView.every((item, place) => item === this.inView[place])) return;
    this.inView = inView;
    this.props.onView?.(inView);
  }

  /** Rows that were on the screen stay where they were. */
  private keep(rows: readonly RowOnScreen[], hasOthers: boolean): void {
    const kept = rows.find(({ key }) => this.drawn.includes(key));
    const lost = kept || !hasOthers ? undefined : rows.find(({ key }) => this.heights.keys.includes(key));
    const row = kept ?? lost;
    if (row) this.put(row);
  }

  /** Brings a row to its place at once; one that isn't drawn, first to where it is supposed to be. */
  private put(row: RowOnScreen): void {
    this.scrollBy(this.wayTo(row), false);
    if (this.drawn.includes(row.key) || !this.heights.keys.includes(row.key)) return;
    this.lastStep = () => this.put(row);
    this.follow();
  }

  private glideTo(goal: Goal): void {
    this.glide.begin(goal);
    this.moveTo(goal);
  }

  /** A long way is jumped over, but for the last screen. */
  private moveTo(goal: Goal): void {
    const { clientHeight } = this.frame;
    const way = this.wayTo(goal);
    if (this.isAt(goal)) this.glide.end();
    if (Math.abs(way) > 2 * clientHeight) this.scrollBy(way - Math.sign(way) * clientHeight, false);
    this.lastStep = () => this.scrollBy(this.wayTo(goal), true);
    this.follow();
  }

  /** Browsers round these figures. */
  private isAt(goal: Goal): boolean {
    return Math.abs(this.wayTo(goal)) < 2;
  }

  private wayTo(goal: Goal): number {
    const { clientHeight, scrollHeight, scrollTop } = this.frame;
    const [toTop, toBottom] = [clientHeight - scrollHeight - scrollTop, -scrollTop];
    if (typeof goal === 'string') return goal === 'top' ? toTop : toBottom;
    return Math.max(toTop, Math.min((this.topOf(goal.key) ?? goal.top) - goal.top, toBottom));
  }

  /** On the screen; null for a row that has gone. */
  private topOf(key: string): number | null {
    const node = this.nodes()[this.drawn.indexOf(key)];
    if (node) return node.getBoundingClientRect().top;
    const row = this.heights.keys.indexOf(key);
    return row < 0 ? null : this.frame.getBoundingClientRect().top + this.view().to - this.heights.below(row + 1);
  }

  private scrollBy(way: number, animated: boolean): void {
    if (Math.abs(way) >= 0.5) this.scroller.current!.scrollTo({ y: this.frame.scrollTop + way, animated });
  }
}

/** With a finger, or by a computer's wheel. */
const whenHeld = (act: () => void): object => ({ onTouchStart: act, onWheel: act });

/** Some browsers also try to keep what is seen in its place, and take the empty space for it. */
const keptByUs = { overflowAnchor: 'none' } as ViewStyle;

const styles = StyleSheet.create({ scroller: { flex: 1, flexDirection: 'column-reverse', ...keptByUs } });
