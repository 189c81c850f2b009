import { type ReactElement, type ReactNode, useEffect, useState } from 'react';
import { ScrollView, type StyleProp, StyleSheet, TextInput, View, type ViewStyle } from 'react-native';
import { Text } from 'react-native-paper';
import type { WindowSize } from '../../platform/app';
import { modalStyles } from './modalStyles';
import { useKeyboardVisible, useWindowSize } from './screen';
import { ThemedModalSurface } from './ThemedModalSurface';

const SIDE = 20;
/** At night the card has a line around it. */
const EDGE = 1;

export interface DialogCardProps {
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
}

const isLow = ({ height, width }: WindowSize): boolean => width > height && height < 500;
const ASIDE = 168;
const widestCard = (size: WindowSize): number =>
  isLow(size)
    ? Math.min(720, size.width - 32)
    : Math.min(560, size.width > size.height ? 0.85 * size.width : size.width - 32);

/** For maps and the like, which must know their width. */
export function useDialogContentWidth(): number {
  const size = useWindowSize();
  return Math.floor(Math.min(widestCard(size), size.width - 32)) - 2 * (SIDE + EDGE) - (isLow(size) ? ASIDE : 0);
}

/** So that something of what follows is in sight. */
export function useDialogMapHeight(full: number): number {
  const size = useWindowSize();
  return isLow(size) ? Math.min(full, Math.round(0.36 * size.height)) : full;
}

/** The look of every dialog: a title, content that scrolls when it must, and buttons at the lower right. */
export function DialogCard({ header, title, corner, style, buttons, children }: DialogCardProps): ReactElement {
  useFieldInSight();
  const size = useWindowSize();
  const isLandscape = size.width > size.height;
  const highest = Math.floor(0.8 * size.height);
  if (isLow(size))
    return (
      <ThemedModalSurface
        elevation={3}
        style={[
          modalStyles.modalSurface,
          styles.card,
          { width: widestCard(size) },
          style,
          { flexDirection: 'row', maxHeight: '100%', maxWidth: '100%' },
        ]}
      >
        <Going>
          <View style={{ flexDirection: 'row', alignItems: 'center', gap: 8 }}>
            {corner}
            <View style={{ flex: 1 }}>
              {header}
              {title ? (
                <Text role="heading" style={[modalStyles.title]}>
                  {title}
                </Text>
              ) : null}
            </View>
          </View>
          {children}
        </Going>
        {buttons ? <View style={styles.aside}>{buttons}</View> : null}
      </ThemedModalSurface>
    );
  return (
    <ThemedModalSurface
      elevation={3}
      style={[modalStyles.modalSurface, styles.card, { width: widestCard(size) }, style]}
    >
      <View style={corner ? styles.head : null}>
        {corner}
        <View style={corner ? styles.beside : null}>
          {header}
          {title ? (
            <Text role="heading" style={[modalStyles.title, styles.title, corner ? styles.titleBeside : null]}>
              {title}
            </Text>
          ) : null}
        </View>
        {corner ? <View style={styles.balance} /> : null}
      </View>
      {children ? (
        <ScrollView
          style={[styles.scroll, { maxHeight: isLandscape ? Math.max(160, highest) : Math.min(560, highest) }]}
          contentContainerStyle={styles.content}
          keyboardShouldPersistTaps="handled"
        >
          {children}
        </ScrollView>
      ) : null}
      {buttons ? <View style={styles.buttons}>{buttons}</View> : null}
    </ThemedModalSurface>
  );
}

function Going({ children }: { children: ReactNode }): ReactElement {
  const [at, setAt] = useState({ view: 0, content: 0, top: 0 });
  const more = at.content - at.view - at.top > 4;
  return (
    <View style={{ flex: 1, minHeight: 0 }}>
      <ScrollView
        style={{ flexGrow: 0, flexShrink: 1 }}
        contentContainerStyle={styles.content}
        keyboardShouldPersistTaps="handled"
        scrollEventThrottle={100}
        onLayout={({ nativeEvent }) => setAt((was) => ({ ...was, view: nativeEvent.layout.height }))}
        onContentSizeChange={(_, content) => setAt((was) => ({ ...was, content }))}
        onScroll={({ nativeEvent }) => setAt((was) => ({ ...was, top: nativeEvent.contentOffset.y }))}
      >
        {children}
      </ScrollView>
      {more ? <View style={styles.more} /> : null}
    </View>
  );
}

/** The keyboard leaves less of the dialog, and what is being written may be in the part that goes. */
function useFieldInSight(): void {
  const isTyping = useKeyboardVisible();
  useEffect(() => {
    if (!isTyping) return;
    const field = TextInput.State.currentlyFocusedField() as unknown as FocusedField | null; // typed for older phones
    field?.scrollIntoView({ block: 'center' });
  }, [isTyping]);
}
interface FocusedField {
  scrollIntoView(where: { block: 'center' }): void;
}

const styles = StyleSheet.create({
  card: { alignSelf: 'center', maxWidth: '100%', flexShrink: 1, paddingVertical: 8 },
  head: { flexDirection: 'row', alignItems: 'center', paddingTop: 8, paddingHorizontal: 20 },
  beside: { flexGrow: 1, flexShrink: 1 },
  titleBeside: { paddingHorizontal: 8, paddingTop: 6 },
  /** Keeps the title in the middle for as long as there is room. */
  balance: { flexBasis: 50, flexGrow: 0, flexShrink: 1000 },
  title: { paddingHorizontal: 20, paddingTop: 14, paddingBottom: 6 },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { paddingHorizontal: SIDE, paddingVertical: 10, gap: 12 },
  aside: { width: ASIDE, justifyContent: 'flex-end', gap: 8, paddingRight: 20, paddingVertical: 10 },
  more: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    height: 24,
    pointerEvents: 'none',
    backgroundImage: 'linear-gradient(transparent, rgba(0,0,0,0.18))',
  } as object,
  buttons: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    gap: 8,
    paddingHorizontal: 20,
    paddingVertical: 10,
  },
});
