import { type ReactElement, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import type { Contact } from '../contacts/contact';
import { Choices } from '../core/ui/Choices';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { periods } from '../transfer/periods';

export interface RefetchMessagesModalProps {
  show: boolean;
  close(): void;
  refetchMessages(days: number, address?: string | null): unknown;
  selectedContact?: Contact | null;
}

/** Asks the server once more for messages that are missing here. */
export const RefetchMessagesModal = ({ show, ...form }: RefetchMessagesModalProps): ReactElement => (
  <DialogWindow visible={show} onBack={form.close} onBackdropPress={form.close}>
    <Form {...form} />
  </DialogWindow>
);

function Form({ close, refetchMessages, selectedContact }: Omit<RefetchMessagesModalProps, 'show'>): ReactElement {
  const [days, setDays] = useState<number>(7);
  const apply = (): void => {
    refetchMessages(days, selectedContact?.uri);
    close();
  };
  return (
    <DialogCard
      title="Fetch messages again"
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" onPress={close} />
          <DialogButton label="Apply" onPress={apply} />
        </>
      }
    >
      <Text style={styles.text}>
        {`Messages ${selectedContact ? `with ${selectedContact.name || selectedContact.uri} ` : ''}that are missing on this device come back from the server.`}
      </Text>
      <Choices label="From the last" choices={periods} chosen={days} choose={setDays} />
    </DialogCard>
  );
}

const styles = StyleSheet.create({ text: { fontSize: 16, lineHeight: 22 } });
