import type { ReactElement } from 'react';
import { FlatList } from 'react-native';
import { List } from 'react-native-paper';
import { ChatBox } from '../chat/ChatBox';
import type { ContactsListBoxProps } from './ContactsListBoxProps';

/** Until the contact list is built: the names, in the order of the store. */
export const ContactsListBox = (props: ContactsListBoxProps): ReactElement =>
  props.selectedContact ? (
    <ChatBox {...props} />
  ) : (
    <FlatList
      data={props.allContacts}
      keyExtractor={({ id }) => id}
      renderItem={({ item }) => (
        <List.Item
          title={item.name || item.uri}
          description={item.uri}
          onPress={() => props.setTargetUri(item.uri, item)}
        />
      )}
    />
  );
