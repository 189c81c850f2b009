import { type ReactElement, useCallback, useMemo, useState } from 'react';
import { Image, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { LOCATION } from '../../../messaging/contentTypes';
import { usePictureUrl } from '../../contacts/pictureUrl';
import { isRichHtml } from '../htmlBody';
import { placeOf } from '../placeActions';
import { plainText } from '../plainText';
import type { BubbleColors } from './bubbleColors';
import { HtmlView } from './HtmlView';
import { htmlLayout } from './htmlLayout';

const LETTERS = 400;

interface MessageEchoProps {
  message: ChatMessage;
  /** For a video. */
  previewImage: string | null;
  isDark: boolean;
}

/** The pressed message again, so that nobody answers or deletes the wrong one. */
export function MessageEcho({ isDark, message, previewImage }: MessageEchoProps): ReactElement | null {
  const colors = echoColors(message, isDark);
  const picture = message.image || previewImage;
  const text = <EchoText message={message} colors={colors} />;
  return picture ? (
    <Picture key={picture} source={picture} isVideo={!message.image}>
      {text}
    </Picture>
  ) : (
    text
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
  const place = message.contentType === LOCATION ? placeOf(message) : null;
  if (place) return `${place.latitude}, ${place.longitude}`;
  return message.html ? plainText(message).replace(/\s+/g, ' ').trim().slice(0, LETTERS) : (message.text ?? '').trim();
}

interface PictureProps {
  source: string;
  isVideo: boolean;
  /** Instead of a picture that isn't there. */
  children: ReactElement;
}

function Picture({ children, isVideo, source }: PictureProps): ReactElement {
  const [isMissing, setMissing] = useState(false);
  const url = usePictureUrl(
    source,
    useCallback(() => setMissing(true), []),
  );
  if (isMissing) return children;
  return (
    <View style={styles.picture}>
      {url ? <Image source={{ uri: url }} onError={() => setMissing(true)} style={styles.fill} /> : null}
      {isVideo ? <Icon name="play-circle" size={48} color="rgba(255,255,255,0.9)" /> : null}
    </View>
  );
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
  picture: {
    width: 240,
    height: 240,
    flexShrink: 1,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    overflow: 'hidden',
    backgroundColor: 'rgba(128,128,128,0.3)',
  },
  fill: { ...StyleSheet.absoluteFill },
});
