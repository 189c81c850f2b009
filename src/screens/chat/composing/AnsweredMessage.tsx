import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import { TouchMargin } from '../../../core/ui/TouchMargin';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { LOCATION } from '../../../foundation/contentTypes';
import { MessagePicture } from '../bubbles/MessagePicture';
import { quotedText } from '../plainText';
import { composerColors } from './composerColors';

interface AnsweredMessageProps {
  message: ChatMessage;
  /** The user thinks better of it. */
  onClose(): void;
}

/** Above the answer that is being written. */
export function AnsweredMessage({ message, onClose }: AnsweredMessageProps): ReactElement {
  const { icon, quote } = composerColors();
  return (
    <View style={styles.panel}>
      <View style={[styles.ground, { backgroundColor: quote }]}>
        <View style={styles.bar} />
      </View>
      <View style={styles.content}>
        <Content message={message} />
      </View>
      <Pressable
        role="button"
        aria-label="Cancel reply"
        onPress={onClose}
        style={({ pressed }) => [styles.close, pressed && styles.pressed]}
      >
        <TouchMargin by={6} />
        <Icon name="close" size={18} color={icon} />
      </Pressable>
    </View>
  );
}

function Content({ message }: { message: ChatMessage }): ReactElement {
  const { text } = composerColors();
  if (message.image) return <MessagePicture source={message.image} style={styles.picture} />;
  if (message.contentType !== LOCATION)
    return (
      <Text numberOfLines={2} style={[styles.text, { color: text }]}>
        {quotedText(message)}
      </Text>
    );
  return (
    <View style={styles.place}>
      <Icon name="map-marker" size={18} color="rgb(220, 53, 69)" />
      <Text style={[styles.text, { color: text }]}>{quotedText(message)}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { flexDirection: 'row', margin: 6 },
  ground: { ...StyleSheet.absoluteFill, borderRadius: 14, overflow: 'hidden' },
  bar: { width: 3, height: '100%', backgroundColor: '#4CAF50' },
  content: { flex: 1, justifyContent: 'center', minHeight: 40, paddingVertical: 6, paddingLeft: 13 },
  text: { fontSize: 14, lineHeight: 19, letterSpacing: 0, textAlign: 'auto', writingDirection: 'auto' },
  place: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  picture: { width: 40, height: 40, borderRadius: 6 },
  close: { width: 40, minHeight: 40, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.5 },
});
