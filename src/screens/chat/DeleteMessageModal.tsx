import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import type { Contact } from '../../contacts/contact';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { dialogBodyStyles } from '../../core/ui/modalStyles';
import { PlatformToggle } from '../../core/ui/PlatformToggle';
import { userPart } from '../../foundation/addressParts';
import { UserIcon } from '../contacts/UserIcon';
import type { ChatBoxProps } from './ChatBoxProps';
import type { Deletion } from './chatState';

export interface DeleteMessageModalProps {
  close(): void;
  contact: Contact | null;
  deletion: Deletion | null;
  deleteMessageFunc: ChatBoxProps['deleteMessage'];
}

/** Asks before messages go, and how far. */
export const DeleteMessageModal = ({ contact, deletion, ...others }: DeleteMessageModalProps): ReactElement => (
  <DialogWindow visible={deletion !== null} onBack={others.close} onBackdropPress={others.close}>
    {contact && deletion ? <Form contact={contact} deletion={deletion} {...others} /> : null}
  </DialogWindow>
);

type FormProps = DeleteMessageModalProps & { contact: Contact; deletion: Deletion };

function Form({ close, contact, deleteMessageFunc, deletion }: FormProps): ReactElement {
  const { canDeleteRemote, messages } = deletion;
  const [remoteDelete, setRemoteDelete] = useState(canDeleteRemote);
  const [afterDelete, setAfterDelete] = useState(false);
  const { name, uri } = contact;
  const deleteMessage = (): void => {
    for (const id of messages) void deleteMessageFunc(id, uri, remoteDelete, afterDelete, 'user:delete-bubble');
    close();
  };
  return (
    <DialogCard
      buttons={
        <DialogButton
          destructive
          icon="delete"
          label="Confirm"
          accessibilityLabel="Delete message"
          onPress={deleteMessage}
        />
      }
    >
      <View style={styles.title}>
        <UserIcon identity={contact} size={40} />
        <Text role="heading" style={dialogBodyStyles.title}>
          Delete messages
        </Text>
      </View>
      <Text style={dialogBodyStyles.body}>
        {`Are you sure you want to delete ${messages.length} ${messages.length === 1 ? 'message' : 'messages'}?`}
      </Text>
      {canDeleteRemote ? (
        <PlatformToggle
          label={`Also delete those sent for ${name && name !== uri ? name : userPart(uri)}`}
          value={remoteDelete}
          onValueChange={setRemoteDelete}
        />
      ) : null}
      <PlatformToggle label="Delete conversation for this day" value={afterDelete} onValueChange={setAfterDelete} />
    </DialogCard>
  );
}

const styles = StyleSheet.create({
  title: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 12 },
});
