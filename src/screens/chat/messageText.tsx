import type { ReactNode } from 'react';
import { Text } from 'react-native-paper';
import { chatOperations } from './chatOperations';
import type { ChatRow } from './messageRows';

export const messageText = chatOperations({
  renderMessageText({ currentMessage }: ChatRow): ReactNode {
    return <Text>{currentMessage.text}</Text>;
  },
});
