import type { ReactElement } from 'react';
import { StyleSheet, Text as Run } from 'react-native';
import { Text } from 'react-native-paper';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { pressedByKeys } from './pressedByKeys';

interface SystemLineProps {
  message: ChatMessage;
  isDark: boolean;
  /** To what is known of the call; null for what is no call. */
  onCall: (() => void) | null;
}

/** What the phone itself says in a conversation. */
export function SystemLine({ isDark, message, onCall }: SystemLineProps): ReactElement {
  const text = message.text ?? '';
  const [before, link, after] = onCall ? aroundCall(text) : [text, '', ''];
  return (
    <Text style={[styles.line, { color: isDark ? '#FFFFFF' : '#444444' }]}>
      {before}
      {onCall && link ? (
        <Run role="link" aria-label={link} style={styles.link} {...pressedByKeys(onCall)}>
          {link}
        </Run>
      ) : null}
      {after}
    </Text>
  );
}

/** The link is the first "call", or the whole text. */
function aroundCall(text: string): [before: string, link: string, after: string] {
  const place = text.search(/call/i);
  if (place < 0) return ['', text, ''];
  const end = place + 'call'.length;
  return [text.slice(0, place), text.slice(place, end), text.slice(end)];
}

const styles = StyleSheet.create({
  line: {
    alignSelf: 'center',
    maxWidth: '85%',
    paddingVertical: 6,
    fontSize: 12,
    lineHeight: 17,
    letterSpacing: 0,
    textAlign: 'center',
  },
  link: { color: '#2f80c8', textDecorationLine: 'underline' },
});
