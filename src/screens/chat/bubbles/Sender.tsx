import type { ReactElement } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import type { Contact } from '../../../contacts/contact';
import { generateMaterialColor } from '../../../foundation/materialColors';
import { described } from '../../conference/personNames';
import { areTogether } from './bubbleFacts';
import type { ChatRow } from './chatRow';

interface SenderProps {
  row: ChatRow;
  contacts: { lookupContact(address: string): Contact | null };
}

/** In a room, who says it: above the first of several messages. */
export function Sender({ contacts, row }: SenderProps): ReactElement | null {
  const { currentMessage: message, palette, previousMessage } = row;
  const { _id: uri = '', name = '' } = message.user;
  if (message.direction !== 'incoming' || !uri || areTogether(message, previousMessage)) return null;
  const color = generateMaterialColor(uri)[palette.isDark ? 100 : 900];
  const isOverPicture = Boolean(message.image || message.video);
  return (
    <Text numberOfLines={1} style={[styles.sender, { color }, isOverPicture && styles.overPicture]}>
      {described({ uri, displayName: name.replace(` <${uri}>`, '') }, contacts).name}
    </Text>
  );
}

const styles = StyleSheet.create({
  sender: { fontSize: 13, lineHeight: 18, fontWeight: '600', letterSpacing: 0, writingDirection: 'auto' },
  /** Pictures come closer to the edge of their bubble than texts. */
  overPicture: { marginHorizontal: 8, marginBottom: 3 },
});
