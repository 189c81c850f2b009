import { type ReactElement, useState } from 'react';
import { ActivityIndicator } from 'react-native-paper';
import { BackupCard, BackupDialog, Bad, counted, fmtDate, Good } from './backupCards';
import type { ContactBackup } from './backupFiles';
import type { RestoreResult } from './backups';

export interface ImportContactsModalProps {
  show: boolean;
  close(): void;
  backups: readonly ContactBackup[];
  onImport(path: string): Promise<RestoreResult>;
  refresh(): Promise<ContactBackup[]>;
}

/** Brings contacts back from a backup on this phone. */
export function ImportContactsModal({
  show,
  close,
  backups,
  onImport,
  refresh,
}: ImportContactsModalProps): ReactElement {
  const [given, setGiven] = useState(backups);
  const [list, setList] = useState(backups);
  const [importing, setImporting] = useState<string | null>(null);
  const [isRefreshing, setIsRefreshing] = useState(false);
  const [result, setResult] = useState<(Pick<RestoreResult, 'added' | 'error'> & { path: string }) | null>(null);
  if (backups !== given) {
    setGiven(backups); // each opening has a list of its own
    setList(backups);
    setResult(null);
  }
  const doImport = async ({ path }: ContactBackup): Promise<void> => {
    setResult(null);
    setImporting(path);
    try {
      const { added, error } = await onImport(path);
      setResult({ path, added, ...(error ? { error } : {}) });
      setIsRefreshing(true);
      setList(await refresh());
    } catch (error) {
      setResult({ path, added: 0, error: (error as Error).message || 'Import failed' });
    }
    setIsRefreshing(false);
    setImporting(null);
  };
  return (
    <BackupDialog show={show} title="Restore contacts" close={close} empty="No contact backups found on this device.">
      {isRefreshing ? <ActivityIndicator key="wait" /> : null}
      {list.map((backup) => (
        <BackupCard
          key={backup.path}
          date={fmtDate(backup.timestamp) || backup.name}
          line={counted(backup.total, 'contact')}
          newCount={backup.newCount}
          button={{
            label: backup.newCount ? `Restore ${backup.newCount}` : 'None',
            isFilled: true,
            isBusy: importing === backup.path,
            disabled: importing !== null || backup.newCount === 0,
            press: () => void doImport(backup),
          }}
        >
          {result?.path !== backup.path ? null : result.error ? (
            <Bad>{result.error}</Bad>
          ) : (
            <Good>{`Restored ${counted(result.added, 'new contact')}`}</Good>
          )}
        </BackupCard>
      ))}
    </BackupDialog>
  );
}
