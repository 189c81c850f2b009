import { type ReactElement, useContext, useMemo } from 'react';
import { Modal, Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Icon } from '../../core/ui/Icon';
import { useBackButton } from '../../core/ui/screen';
import { TouchMargin } from '../../core/ui/TouchMargin';
import type { ChatMessage } from '../../foundation/chatMessage';
import { beautySize } from '../../foundation/fileSizes';
import type { BubbleColors } from './bubbles/bubbleColors';
import { HtmlView } from './bubbles/HtmlView';
import { htmlLayout } from './bubbles/htmlLayout';

const CUT_AT = 400;
/** More letters never fit above the cut, in the narrowest of fonts. */
const LETTERS_ABOVE_CUT = 4000;

/** More than a few words: it gets no more than its share of the conversation. */
export const isRichHtml = (html: string): boolean =>
  html.length > 600 || /<(?:table|t[rdh]|div|section|article|[uo]l|blockquote|pre|img)/i.test(html);

interface HtmlBodyProps {
  message: ChatMessage;
  colors: BubbleColors;
  onFullScreen(message: ChatMessage): void;
}

export function HtmlBody({ colors, message, onFullScreen }: HtmlBodyProps): ReactElement {
  const html = message.html ?? '';
  const isRich = isRichHtml(html);
  const blocks = useMemo(() => htmlLayout(html, LETTERS_ABOVE_CUT), [html]);
  return (
    <>
      {isRich ? (
        <View style={styles.controls}>
          <Text style={styles.size}>{beautySize(html.length)}</Text>
          <Pressable role="button" aria-label="Full screen" onPress={() => onFullScreen(message)}>
            <TouchMargin by={8} />
            <Icon name="fullscreen" size={20} color={colors.text} />
          </Pressable>
        </View>
      ) : null}
      <View style={isRich && styles.cut}>
        <HtmlView blocks={blocks} colors={colors} />
      </View>
    </>
  );
}

interface FullScreenHtmlProps {
  message: ChatMessage;
  onClose(): void;
}

const onPaper: BubbleColors = {
  ground: 'white',
  text: '#111B21',
  link: '#1565c0',
  hashtag: '#1565c0',
  time: '#667781',
  shade: 'rgba(0,0,0,0.08)',
};

/** The whole of a message that is too long for its bubble. */
export function FullScreenHtml({ message, onClose }: FullScreenHtmlProps): ReactElement {
  const blocks = useMemo(() => htmlLayout(message.html ?? ''), [message]);
  const insets = useContext(SafeAreaInsetsContext);
  useBackButton(true, onClose);
  return (
    <Modal animationType="slide" onRequestClose={onClose}>
      <View style={[styles.page, { paddingTop: insets?.top, paddingBottom: insets?.bottom }]}>
        <Pressable role="button" aria-label="Close" onPress={onClose} style={styles.close}>
          <TouchMargin by={12} />
          <Icon name="close" size={28} color="#444444" />
        </Pressable>
        <ScrollView contentContainerStyle={styles.whole}>
          <HtmlView blocks={blocks} colors={onPaper} />
        </ScrollView>
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  controls: {
    zIndex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: 8,
    marginBottom: 4,
  },
  size: {
    paddingHorizontal: 6,
    borderRadius: 8,
    overflow: 'hidden',
    color: 'white',
    backgroundColor: 'rgba(0,0,0,0.4)',
    fontSize: 11,
    lineHeight: 16,
  },
  cut: { maxHeight: CUT_AT, overflow: 'hidden' },
  page: { flex: 1, backgroundColor: 'white' },
  close: { zIndex: 1, alignSelf: 'flex-end', padding: 12 },
  whole: { paddingHorizontal: 12, paddingBottom: 24 },
});
