import type { ReactElement, ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from 'react-native-paper';
import type { WindowSize } from '../../platform/app';
import { DialogContent, type DialogList, SIDE } from './DialogContent';
import { modalStyles } from './modalStyles';
import { useWindowSize } from './screen';
import { ThemedModalSurface } from './ThemedModalSurface';

/** At night the card has a line around it. */
const EDGE = 1;

export interface DialogCardProps<Item = never> {
  /** Above the title: the way back to an earlier step. */
  header?: ReactNode;
  title?: string;
  /** At the upper left, beside the title: whom the dialog is about. */
  corner?: ReactNode;
  /** For another width: by default as wide as the window allows, and never so wide that lines get hard to read. */
  style?: StyleProp<ViewStyle>;
  /** Stay in view below the content, however long that is. */
  buttons?: ReactNode;
  children?: ReactNode;
  list?: DialogList<Item>;
}

/** A phone on its side; not an upright one whose window the keyboard makes smaller. */
const isLow = ({ height, width }: WindowSize): boolean => width >= 560 && height < 500;

/** Of the column with the buttons, in a low window. */
const ASIDE = 200;
const MAP_IN_LOW_WINDOW = 114;

function widestCard(size: WindowSize): number {
  const { height, width } = size;
  if (isLow(size)) return Math.min(720, width - 32);
  return Math.min(560, width > height ? 0.85 * width : width - 32);
}

/** Of a map inside a dialog that may be `full` points high. Lower, it leaves what is chosen below it in sight. */
export function useDialogMapSize(full: number): WindowSize {
  const size = useWindowSize();
  const content = Math.floor(Math.min(widestCard(size), size.width - 32)) - 2 * (SIDE + EDGE);
  return isLow(size)
    ? { width: content - ASIDE, height: Math.min(full, MAP_IN_LOW_WINDOW) }
    : { width: content, height: full };
}

/** Of what scrolls, in points. A low window leaves that to the card. */
function highestContent(size: WindowSize): number | undefined {
  const highest = Math.floor(0.8 * size.height);
  if (isLow(size)) return undefined;
  return size.width > size.height ? Math.max(160, highest) : Math.min(560, highest);
}

/**
 * The look of every dialog: a title, content that scrolls when it must, and buttons at the lower right. In a low window the
 * title scrolls too, and the buttons stand beside the content.
 */
export function DialogCard<Item>({ buttons, children, list, style, ...head }: DialogCardProps<Item>): ReactElement {
  const size = useWindowSize();
  const width = widestCard(size);
  const isSideBySide = isLow(size);
  return (
    <ThemedModalSurface
      elevation={3}
      style={[
        modalStyles.modalSurface,
        styles.card,
        { width },
        style,
        isSideBySide && buttons ? [styles.sideBySide, { width }] : null,
      ]}
    >
      {isSideBySide ? null : <Head {...head} />}
      {/* The same one in both shapes: whoever turns the phone goes on writing. */}
      {children || isSideBySide ? (
        <DialogContent maxHeight={highestContent(size)} list={list}>
          {isSideBySide ? <Head {...head} isInside /> : null}
          {children}
        </DialogContent>
      ) : null}
      {buttons ? <View style={isSideBySide ? styles.aside : styles.buttons}>{buttons}</View> : null}
    </ThemedModalSurface>
  );
}

interface HeadProps extends Pick<DialogCardProps, 'corner' | 'header' | 'title'> {
  /** The content has room around it already. */
  isInside?: boolean;
}

function Head({ corner, header, isInside = false, title }: HeadProps): ReactElement | null {
  const text = title ? (
    <Text role="heading" style={[modalStyles.title, corner ? styles.titleBeside : !isInside && styles.title]}>
      {title}
    </Text>
  ) : null;
  if (corner)
    return (
      <View style={[styles.head, !isInside && styles.roomAround]}>
        {corner}
        <View style={styles.beside}>
          {header}
          {text}
        </View>
        <View style={styles.balance} />
      </View>
    );
  return header || text ? (
    <View>
      {header}
      {text}
    </View>
  ) : null;
}

const styles = StyleSheet.create({
  card: { alignSelf: 'center', maxWidth: '100%', flexShrink: 1, paddingVertical: 8 },
  head: { flexDirection: 'row', alignItems: 'center' },
  roomAround: { paddingTop: 8, paddingHorizontal: SIDE },
  beside: { flexGrow: 1, flexShrink: 1 },
  titleBeside: { paddingHorizontal: 8, paddingTop: 6, paddingBottom: 6 },
  /** Keeps the title in the middle for as long as there is room. */
  balance: { flexBasis: 50, flexGrow: 0, flexShrink: 1000 },
  title: { paddingHorizontal: SIDE, paddingTop: 14, paddingBottom: 6 },
  sideBySide: { flexDirection: 'row', maxWidth: '100%', paddingVertical: 0 },
  aside: { width: ASIDE, justifyContent: 'flex-end', gap: 8, paddingRight: SIDE, paddingVertical: 18 },
  buttons: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    gap: 8,
    paddingHorizontal: 20,
    paddingVertical: 10,
  },
});
