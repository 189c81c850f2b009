/*
 * Asks which files exchanged with one contact shall go, shows how many there are and how large,
 * and hands them over for deletion. Each choice of a period makes the form ask its owner for the
 * matching files. The answer comes back through the props, as records by address, and the count,
 * the size and the delete button are all drawn from those.
 */
import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import type { Contact } from '../contacts/contact';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { beautySize } from '../foundation/fileSizes';
import { MessagePicker } from '../messaging/MessagePicker';
import { allMessages, filterFor } from './periods';
import { RemoteToggle } from '../messaging/RemoteToggle';
import type { TransferFilter } from './transferFilter';

export interface DeleteFileTransfersProps {
  show: boolean;
  close(): void;
  selectedContact?: Contact | null;
  uri?: string | null;
  deleteFilesFunc(address: string, ids: string[], remote: boolean, options: TransferFilter): unknown;
  /** By address. */
  transferedFiles: Record<string, string[]>;
  transferedFilesSizes: Record<string, number>;
  getTransferedFiles(address: string, filter: TransferFilter): unknown;
}

/** Deletes files that were exchanged with a contact, together with their messages. */
export const DeleteFileTransfers = ({ show, ...form }: DeleteFileTransfersProps): ReactElement => (
  <DialogWindow visible={show} onBack={form.close} onBackdropPress={form.close}>
    <Form {...form} />
  </DialogWindow>
);

/**
 * Everything but the visibility. The address is the key into both records, so it must be written
 * the same way there.
 */
function Form({ close, selectedContact = null, uri, ...props }: Omit<DeleteFileTransfersProps, 'show'>): ReactElement {
  const address = uri ?? '';
  const [picked, pick] = useState(allMessages);
  const [remote, setRemote] = useState(false);
  // An effect event sees the newest props without being a dependency. With getTransferedFiles in
  // the list below, an owner that makes a new function on each render would be asked again each
  // time.
  const count = useEffectEvent(() => void props.getTransferedFiles(address, filterFor(picked, Date.now())));
  useEffect(() => count(), [address, picked]);

  // Until an answer for this address is there the list is empty, which shows "No files" and keeps
  // the delete button disabled.
  const ids = props.transferedFiles[address] ?? [];
  const files = ids.length === 1 ? '1 file' : `${ids.length} files`;
  // Hands over the ids that are on display, with a filter built for the moment of the press. The
  // dialog closes at once and does not wait for the deletion.
  const confirm = (): void => {
    props.deleteFilesFunc(address, ids, remote, filterFor(picked, Date.now()));
    close();
  };
  return (
    <DialogCard
      title="Delete files"
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" onPress={close} />
          <DialogButton destructive disabled={ids.length === 0} label={`Delete ${files}`} onPress={confirm} />
        </>
      }
    >
      <Text style={styles.text}>{`Which files exchanged with ${selectedContact?.name || address}?`}</Text>
      <MessagePicker picked={picked} pick={pick} />
      <RemoteToggle address={address} contact={selectedContact} value={remote} onValueChange={setRemote} />
      <Text role="status" style={styles.count}>
        {ids.length > 0 ? `${files}, ${beautySize(props.transferedFilesSizes[address] ?? 0)}` : 'No files'}
      </Text>
    </DialogCard>
  );
}

const styles = StyleSheet.create({
  text: { fontSize: 16, lineHeight: 22 },
  count: { fontSize: 16, lineHeight: 22, fontWeight: 'bold' },
});
