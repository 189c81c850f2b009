import type { HistoryFilter } from './historyRules';
import { type ComponentType, type ReactElement, type ReactNode, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import type { Contact } from '../contacts/contact';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { MessagePicker } from './MessagePicker';
import { allMessages, filterFor } from '../transfer/periods';
import { RemoteToggle } from './RemoteToggle';

export interface DeleteHistoryModalProps {
  show: boolean;
  close(): void;
  /** Nobody's when no chat is open. */
  uri?: string | null;
  defaultDomain?: string;
  deleteMessages(address: string, remote: boolean, filter: HistoryFilter): unknown;
  deleteContact?: boolean;
  hasMessages?: boolean;
  myself?: boolean;
  selectedContact?: Contact | null;
  /** What the chat shows while it is filtered. */
  filteredMessageIds?: readonly string[];
}

/** Deletes messages, a contact without any, or all that this phone holds. */
export const DeleteHistoryModal = ({ show, ...others }: DeleteHistoryModalProps): ReactElement => (
  <DialogWindow visible={show} onBack={others.close} onBackdropPress={others.close}>
    <FirstForm {...others} />
  </DialogWindow>
);

/** It stays what it was when it opened: another device may delete the last message meanwhile. */
function FirstForm(props: FormProps): ReactElement {
  const [Form] = useState(() => formFor(props));
  return <Form {...props} />;
}

function formFor({ deleteContact, hasMessages, myself, selectedContact, uri }: FormProps): ComponentType<FormProps> {
  const isAboutMessages = (hasMessages || !uri) && !deleteContact;
  if (!isAboutMessages) return ContactForm;
  return myself && !selectedContact ? DeviceForm : MessagesForm;
}

type FormProps = Omit<DeleteHistoryModalProps, 'show'>;

function MessagesForm({ close, deleteMessages, filteredMessageIds = [], ...about }: FormProps): ReactElement {
  const { myself, selectedContact = null, uri } = about;
  const [picked, pick] = useState(allMessages);
  const [remote, setRemote] = useState(false);
  const filter = selectedContact ? { selectedContact } : {};
  const areAllPicked = picked.incoming && picked.outgoing && picked.age === 'any';
  const onOwnDevices = `On your other devices.${myself ? '' : ` ${nameOf(about)} keeps their copy.`}`;
  return (
    <Form
      title="Delete messages"
      close={close}
      taps={['Delete', 'Are you sure?', 'Delete now']}
      disabled={!picked.incoming && !picked.outgoing}
      confirm={() => deleteMessages(uri ?? '', remote, { ...filter, ...filterFor(picked, Date.now()) })}
    >
      <Text style={styles.text}>{`Which messages with ${nameOf(about)}?`}</Text>
      {filteredMessageIds.length > 0 ? (
        <Text style={styles.text}>{`The chat is filtered, and shows ${filteredMessageIds.length} of them.`}</Text>
      ) : null}
      <MessagePicker picked={picked} pick={pick} />
      <RemoteToggle
        address={uri ?? ''}
        contact={selectedContact}
        value={remote}
        onValueChange={setRemote}
        hint={areAllPicked ? onOwnDevices : null}
      />
    </Form>
  );
}

const ContactForm = ({ close, deleteMessages, ...about }: FormProps): ReactElement => (
  <Form
    title="Delete contact"
    close={close}
    taps={['Delete', 'Are you sure?', 'Delete now']}
    confirm={() => {
      const { selectedContact, uri } = about;
      return deleteMessages(uri ?? '', false, { deleteContact: true, ...(selectedContact && { selectedContact }) });
    }}
  >
    <Text style={styles.text}>
      {`${nameOf(about)} moves to the Deleted folder. You can bring the contact back from there.`}
    </Text>
  </Form>
);

const DeviceForm = ({ close, deleteMessages, uri }: FormProps): ReactElement => (
  <Form
    title="Wipe device"
    close={close}
    taps={['Wipe', 'Are you sure?', 'Wipe now']}
    confirm={() => deleteMessages(uri ?? '', false, { wipe: true })}
  >
    <Text style={styles.text}>
      Your messages, contacts, files and keys are removed from this device, and you are signed out.
    </Text>
    <Text style={styles.text}>Your account on the server and your other devices stay as they are.</Text>
  </Form>
);

interface FormFrameProps {
  title: string;
  close(): void;
  /** What the button says before each of its three taps: what it does can't be taken back. */
  taps: [string, string, string];
  disabled?: boolean;
  confirm(): unknown;
  children: ReactNode;
}

function Form({ title, close, taps, disabled = false, confirm, children }: FormFrameProps): ReactElement {
  const [tapped, setTapped] = useState(0);
  const tap = (): void => {
    if (tapped < taps.length - 1) return setTapped(tapped + 1);
    confirm();
    close();
  };
  return (
    <DialogCard
      title={title}
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" onPress={close} />
          <DialogButton destructive disabled={disabled} label={taps[tapped]!} onPress={tap} />
        </>
      }
    >
      {children}
    </DialogCard>
  );
}

function nameOf({ defaultDomain, selectedContact, uri }: Omit<FormProps, 'close' | 'deleteMessages'>): string {
  const address = uri ?? '';
  const isNear = defaultDomain && address.endsWith(`@${defaultDomain}`);
  return selectedContact?.name || (isNear ? address.slice(0, -defaultDomain.length - 1) : address) || 'everybody';
}

const styles = StyleSheet.create({ text: { fontSize: 16, lineHeight: 22 } });
