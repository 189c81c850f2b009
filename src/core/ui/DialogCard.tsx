import { type ReactElement, type ReactNode, useEffect } from 'react';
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

const widestCard = ({ height, width }: WindowSize): number => Math.min(560, width > height ? 0.85 * width : width - 32);

/** For maps and the like, which must know their width. */
export function useDialogContentWidth(): number {
  const size = useWindowSize();
  return Math.floor(Math.min(widestCard(size), size.width - 32)) - 2 * (SIDE + EDGE);
}

/** The look of every dialog: a title, content that scrolls when it must, and buttons at the lower right. */
export function DialogCard({ header, title, corner, style, buttons, children }: DialogCardProps): ReactElement {
  useFieldInSight();
  const size = useWindowSize();
  const isLandscape = size.width > size.height;
  const highest = Math.floor(0.8 * size.height);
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
  buttons: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    gap: 8,
    paddingHorizontal: 20,
    paddingVertical: 10,
  },
});
