import { type ReactElement, useState } from 'react';
import { View } from 'react-native';
import { Text } from 'react-native-paper';
import type { Contact } from '../../contacts/contact';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { dialogBodyStyles } from '../../core/ui/modalStyles';
import { PlatformToggle } from '../../core/ui/PlatformToggle';
import { isConferenceUri } from '../../foundation/addresses';
import type { MediaDeletion } from './chatState';

interface DeleteMediaModalProps {
  deletion: MediaDeletion | null;
  contact: Contact | null;
  onCancel(): void;
  /** Also at the other side, or only here. */
  onDelete(isRemote: boolean): void;
}

/** Asks before pictures or videos leave a gallery. */
export const DeleteMediaModal = ({ contact, deletion, onCancel, onDelete }: DeleteMediaModalProps): ReactElement => (
  <DialogWindow visible={deletion !== null} onBack={onCancel} onBackdropPress={onCancel}>
    {deletion ? (
      <Form
        deletion={deletion}
        canDeleteRemote={contact !== null && !isConferenceUri(contact.uri)}
        onCancel={onCancel}
        onDelete={onDelete}
      />
    ) : null}
  </DialogWindow>
);

interface FormProps extends Pick<DeleteMediaModalProps, 'onCancel' | 'onDelete'> {
  deletion: MediaDeletion;
  canDeleteRemote: boolean;
}

function Form({ canDeleteRemote, deletion: { ids, kind }, onCancel, onDelete }: FormProps): ReactElement {
  const [isRemote, setRemote] = useState(false);
  return (
    <DialogCard
      buttons={
        <>
          <DialogButton label="Cancel" onPress={onCancel} />
          <DialogButton destructive icon="delete" label="Delete" onPress={() => onDelete(isRemote)} />
        </>
      }
    >
      <Text role="heading" style={dialogBodyStyles.title}>
        {`Delete ${ids.length} ${ids.length === 1 ? kind : `${kind}s`}?`}
      </Text>
      <Text style={dialogBodyStyles.body}>
        {`The selected ${kind}s will be removed from this chat on this device.`}
      </Text>
      {canDeleteRemote ? (
        <View>
          <PlatformToggle label="Also delete remotely" value={isRemote} onValueChange={setRemote} />
        </View>
      ) : null}
    </DialogCard>
  );
}
