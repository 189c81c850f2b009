import { type ReactElement, useEffect, useRef, useState } from 'react';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { Field } from '../core/ui/Field';
import { phone } from '../platform/phone';
import { CodeField, Explanation, Outcome } from './dialogParts';
import { openSealedKeys, readSealedKeys } from './sealedKeys';
import type { AccountKeys } from './state';

const NO_BACKUP = 'This is no backup of a private key';
/** Far more than any backup needs, and no trouble for a text field. */
const LARGEST_BACKUP_BYTES = 100_000;

export interface RestoreFormProps {
  close(): void;
  saveFunc(keys: AccountKeys): unknown;
}

/** Brings the private key back from a file that the user has kept. */
export const RestoreKeyModal = ({ show, ...form }: RestoreFormProps & { show: boolean }): ReactElement => (
  <DialogWindow visible={show} onBack={form.close} onBackdropPress={form.close}>
    <RestoreForm {...form} />
  </DialogWindow>
);

function RestoreForm({ close, saveFunc }: RestoreFormProps): ReactElement {
  const [backup, setBackup] = useState('');
  const [code, setCode] = useState('');
  const [problem, setProblem] = useState('');
  const [isOpening, setOpening] = useState(false);

  const canRestore = !isOpening && backup.trim() !== '' && code !== '';

  // Closed while the key is being opened, nothing is restored.
  const isShown = useRef(true);
  useEffect(() => () => void (isShown.current = false), []);

  async function restore(): Promise<void> {
    if (!canRestore) return;
    const sealed = readSealedKeys(backup);
    if (!sealed) return setProblem(NO_BACKUP);
    setOpening(true);
    const keys = await openSealedKeys(sealed, code);
    setOpening(false);
    if (!isShown.current) return;
    if (!keys) return setProblem('Incorrect code');
    void saveFunc(keys);
    close();
  }

  async function choose(): Promise<void> {
    try {
      setBackup((await pickBackup()) ?? backup);
      setProblem('');
    } catch (error) {
      setProblem((error as Error).message);
    }
  }

  return (
    <DialogCard
      title="Restore private key"
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" onPress={close} />
          <DialogButton
            icon="backup-restore"
            label="Restore"
            loading={isOpening}
            disabled={!canRestore}
            onPress={() => void restore()}
          />
        </>
      }
    >
      <Explanation>Choose the file with your private key, or paste its text.</Explanation>
      <Field
        label="Backup"
        value={backup}
        onChangeText={setBackup}
        multiline
        numberOfLines={4}
        autoCapitalize="none"
        autoCorrect={false}
      />
      <DialogButton mode="outlined" icon="file-key-outline" label="Choose file..." onPress={() => void choose()} />
      <CodeField label="Code" value={code} onChangeText={setCode} onSubmitEditing={() => void restore()} />
      <Outcome>{isOpening ? '' : problem}</Outcome>
    </DialogCard>
  );
}

/** Null when the user has changed their mind. */
async function pickBackup(): Promise<string | null> {
  const { files, pickers } = phone;
  const [file] = await pickers.documents({}).catch((error: Error & { code?: string }) => {
    if (error.code === 'DOCUMENT_PICKER_CANCELED') return [];
    throw error;
  });
  if (!file) return null;
  try {
    if ((await files.stat(file.uri)).size > LARGEST_BACKUP_BYTES) throw new Error(NO_BACKUP);
    return await files.readText(file.uri);
  } finally {
    await files.remove(file.uri); // a copy that the phone has made for the app
  }
}
