import { type ReactElement, useMemo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { LOCATION } from '../../../foundation/contentTypes';
import { isRichHtml } from '../htmlBody';
import { placeOf } from '../placeActions';
import { plainText } from '../plainText';
import type { BubbleColors } from './bubbleColors';
import { HtmlView } from './HtmlView';
import { htmlLayout } from './htmlLayout';
import { MessagePicture } from './MessagePicture';

const LETTERS = 400;

interface MessageEchoProps {
  message: ChatMessage;
  /** For a video. */
  previewImage: string | null;
  isDark: boolean;
}

/** The pressed message again, so that nobody answers or deletes the wrong one. */
export function MessageEcho({ isDark, message, previewImage }: MessageEchoProps): ReactElement | null {
  const picture = message.image || previewImage;
  if (!picture) return <EchoText message={message} colors={echoColors(message, isDark)} />;
  return (
    <View style={styles.frame}>
      <MessagePicture source={picture} style={styles.picture} />
      {message.image ? null : <Icon name="play-circle" size={48} color="rgba(255,255,255,0.9)" />}
    </View>
  );
}

function EchoText({ colors, message }: { colors: BubbleColors; message: ChatMessage }): ReactElement | null {
  const { html } = message;
  const blocks = useMemo(() => (html && !isRichHtml(html) ? htmlLayout(html) : null), [html]);
  const text = echoText(message);
  if (!blocks && !text) return null;
  return (
    <View style={[styles.bubble, { backgroundColor: colors.ground }]}>
      {blocks ? (
        <HtmlView blocks={blocks} colors={colors} />
      ) : (
        <Text numberOfLines={html ? 6 : 4} style={[styles.text, { color: colors.text }]}>
          {text}
        </Text>
      )}
    </View>
  );
}

function echoText(message: ChatMessage): string {
  if (message.contentType === LOCATION) {
    const place = placeOf(message);
    return place ? `${place.latitude}, ${place.longitude}` : 'Shared location';
  }
  return message.html
    ? plainText(message).replace(/\s+/g, ' ').trim().slice(0, LETTERS)
    : (message.text ?? '').slice(0, 4 * LETTERS).trim();
}

function echoColors({ direction }: ChatMessage, isDark: boolean): BubbleColors {
  const isMine = direction === 'outgoing';
  const text = isMine ? '#ffffff' : isDark ? '#e8eaed' : '#1b1b1b';
  const link = isMine ? '#ffffff' : '#1DA1F2';
  const ground = isMine ? (isDark ? '#185FA5' : '#4572A6') : isDark ? '#2a313a' : '#ECECEC';
  return { ground, text, link, hashtag: link, time: text, shade: 'rgba(128,128,128,0.3)' };
}

const styles = StyleSheet.create({
  bubble: {
    maxWidth: 280,
    flexShrink: 1,
    paddingHorizontal: 14,
    paddingVertical: 9,
    borderRadius: 16,
    overflow: 'hidden',
  },
  text: { fontSize: 15, lineHeight: 20, letterSpacing: 0, textAlign: 'auto', writingDirection: 'auto' },
  frame: {
    width: 240,
    height: 240,
    flexShrink: 1,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    overflow: 'hidden',
    backgroundColor: 'rgba(128,128,128,0.3)',
  },
  picture: { ...StyleSheet.absoluteFill },
});
