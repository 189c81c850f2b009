import type { ReactElement } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import type { ChatBoxProps } from './ChatBoxProps';

/** Until the chat screen is built: the texts of the conversation. */
export const ChatBox = ({ contactMessages }: ChatBoxProps): ReactElement => (
  <ScrollView contentContainerStyle={styles.texts}>
    {contactMessages.toReversed().map(({ _id, text }) => (
      <Text key={_id}>{text}</Text>
    ))}
  </ScrollView>
);

const styles = StyleSheet.create({ texts: { padding: 16, gap: 8 } });
