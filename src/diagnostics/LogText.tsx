import { memo, type ReactElement, type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { type NativeScrollEvent, type NativeSyntheticEvent, ScrollView, StyleSheet, View } from 'react-native';
import { IconButton, Text } from 'react-native-paper';
import { fixedWidthFont } from '../core/ui/fixedWidthFont';
import type { IconName } from '../core/ui/icons';
import { useModalColors } from '../core/ui/paperTheme';
import { useBelongings } from '../core/ui/screen';

const FONT_SIZE = 10;
const LINE_HEIGHT = 1.35;
const [SMALLEST, LARGEST, STEP] = [0.7, 2, 0.15];
/** Points from an end within which the view counts as being there. */
const NEAR_END = 50;
const BLOCK_HEIGHT = 3500;

export interface LogTextProps {
  lines: readonly string[];
  /** Which of them show. */
  indices: readonly number[];
  hasNumbers: boolean;
  fontScale: number;
  setFontScale(scale: number): void;
  /** At the upper left, with the text beside it. */
  corner: ReactNode;
  hasScrolledUp: boolean;
  setHasScrolledUp(has: boolean): void;
  /** In the place of no lines. */
  empty: string;
}

interface BlockProps {
  text: string;
  size: number;
  isNumbered: boolean;
  /** Given, for night may fall while the log is open. */
  color: string;
}

/** Can be selected and copied line by line; one text of 5000 lines would be slow to draw. */
const Block = memo(({ color, isNumbered, size, text }: BlockProps): ReactElement => {
  const font = isNumbered ? fixedWidthFont() : undefined;
  return (
    <Text selectable style={[{ fontSize: size, lineHeight: lineHeightOf(size), color }, font]}>
      {text}
    </Text>
  );
});

const lineHeightOf = (size: number): number => Math.round(size * LINE_HEIGHT);

function inBlocks(
  lines: readonly string[],
  indices: readonly number[],
  hasNumbers: boolean,
  fontScale: number,
): string[] {
  const lineHeight = lineHeightOf(FONT_SIZE * fontScale);
  const length = Math.min(300, Math.max(40, Math.floor(BLOCK_HEIGHT / (2 * lineHeight))));
  const digits = String(lines.length).length;
  const shown = indices.map((index) =>
    hasNumbers ? `${String(index + 1).padStart(digits)}  ${lines[index]}` : lines[index]!,
  );
  return Array.from({ length: Math.ceil(shown.length / length) }, (_, block) =>
    shown.slice(block * length, (block + 1) * length).join('\n'),
  );
}

export function LogText(props: LogTextProps): ReactElement {
  const { corner, lines, indices, hasNumbers, fontScale, setFontScale, hasScrolledUp, setHasScrolledUp, empty } = props;
  const blocks = useMemo(
    () => inBlocks(lines, indices, hasNumbers, fontScale),
    [lines, indices, hasNumbers, fontScale],
  );
  const { textPrimary, textSecondary } = useModalColors();
  const view = useRef<ScrollView>(null);
  const owned = useBelongings();
  const [isAtTop, setIsAtTop] = useState(true);
  useEffect(() => owned.after(500, () => view.current?.scrollToEnd({ animated: false })), [owned]);

  const viewHeight = useRef(0);
  const resized = (_width: number, height: number): void => {
    // Deleted or filtered, it may fit: nobody can scroll back to its end then.
    const fits = height - viewHeight.current <= NEAR_END;
    if (hasScrolledUp && fits) setHasScrolledUp(false);
    if (!hasScrolledUp || fits) view.current?.scrollToEnd({ animated: false });
  };
  const scrolled = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>): void => {
    const { contentOffset, contentSize, layoutMeasurement } = nativeEvent;
    setHasScrolledUp(contentSize.height - layoutMeasurement.height - contentOffset.y > NEAR_END);
    setIsAtTop(contentOffset.y <= NEAR_END);
  };
  const resize = (by: number): void =>
    setFontScale(Number(Math.min(LARGEST, Math.max(SMALLEST, fontScale + by)).toFixed(2)));

  return (
    <View style={styles.area}>
      <ScrollView
        ref={view}
        onScroll={scrolled}
        scrollEventThrottle={120}
        onContentSizeChange={resized}
        onLayout={({ nativeEvent }) => {
          viewHeight.current = nativeEvent.layout.height;
        }}
        contentContainerStyle={[styles.content, corner ? styles.besideCorner : null]}
      >
        {blocks.length ? (
          blocks.map((text, index) => (
            <Block key={index} text={text} size={FONT_SIZE * fontScale} isNumbered={hasNumbers} color={textPrimary} />
          ))
        ) : (
          <Text style={[styles.empty, { color: textSecondary }]}>{empty}</Text>
        )}
      </ScrollView>
      {corner ? <View style={styles.corner}>{corner}</View> : null}
      <View style={styles.side}>
        <Round
          icon="arrow-up"
          label="Go to top"
          isThere={!isAtTop}
          onPress={() => {
            setHasScrolledUp(true);
            setIsAtTop(true);
            view.current?.scrollTo({ y: 0, animated: true });
          }}
        />
        <View>
          <Round icon="plus" label="Bigger font" disabled={fontScale >= LARGEST} onPress={() => resize(STEP)} />
          <Round icon="minus" label="Smaller font" disabled={fontScale <= SMALLEST} onPress={() => resize(-STEP)} />
        </View>
        <Round
          icon="arrow-down"
          label="Go to bottom"
          isThere={hasScrolledUp}
          onPress={() => {
            setHasScrolledUp(false);
            view.current?.scrollToEnd({ animated: true });
          }}
        />
      </View>
    </View>
  );
}

interface RoundProps {
  icon: IconName;
  label: string;
  /** Its place stays. */
  isThere?: boolean;
  disabled?: boolean;
  onPress(): void;
}

const Round = ({ icon, label, isThere = true, disabled = false, onPress }: RoundProps): ReactElement => (
  <View style={styles.round}>
    {isThere ? (
      <IconButton
        icon={icon}
        mode="contained"
        size={18}
        accessibilityLabel={label}
        disabled={disabled}
        onPress={onPress}
        style={styles.roundButton}
      />
    ) : null}
  </View>
);

const styles = StyleSheet.create({
  area: { flex: 1 },
  content: { paddingHorizontal: 12, paddingVertical: 8, paddingRight: 44 },
  besideCorner: { paddingLeft: 48 },
  corner: { position: 'absolute', top: 0, left: 0 },
  empty: { padding: 24, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  side: {
    position: 'absolute',
    top: 0,
    right: 4,
    bottom: 0,
    justifyContent: 'space-between',
    paddingVertical: 6,
    pointerEvents: 'box-none',
  },
  round: { width: 36, height: 38 },
  roundButton: { width: 34, height: 34, margin: 1, opacity: 0.85 },
});
