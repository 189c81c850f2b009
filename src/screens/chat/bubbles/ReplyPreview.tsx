import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { quotedText } from '../plainText';
import type { BubbleColors } from './bubbleColors';
import { MessagePicture } from './MessagePicture';

export interface ReplyPreviewProps {
  message: ChatMessage;
  /** It shows this: a picture, or the still of a video. */
  picture: string | null;
  colors: BubbleColors;
  onPress(): void;
}

/** The message that a bubble answers. A tap leads to it. */
export function ReplyPreview({ colors, message, onPress, picture }: ReplyPreviewProps): ReactElement {
  const text = quotedText(message);
  return (
    <Pressable
      role="button"
      aria-label={`Answers: ${text}`}
      onPress={onPress}
      style={({ pressed }) => [styles.quote, { backgroundColor: colors.shade }, pressed && styles.pressed]}
    >
      <View style={styles.bar} />
      {picture ? (
        <MessagePicture source={picture} style={styles.picture} />
      ) : (
        <View style={styles.words}>
          <Text numberOfLines={3} style={[styles.text, { color: colors.text }]}>
            {text}
          </Text>
        </View>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  quote: { flexDirection: 'row', gap: 8, marginBottom: 4, borderRadius: 8, overflow: 'hidden' },
  pressed: { opacity: 0.7 },
  bar: { width: 3, backgroundColor: '#4CAF50' },
  picture: { width: 180, height: 100 },
  words: { flexShrink: 1, paddingVertical: 6, paddingRight: 10 },
  text: { fontSize: 14, lineHeight: 19, letterSpacing: 0, textAlign: 'auto', writingDirection: 'auto' },
});
