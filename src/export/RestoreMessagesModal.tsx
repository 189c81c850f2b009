import { type ReactElement, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { MiddleText } from '../core/ui/MiddleText';
import { BackupCard, BackupDialog, Bad, counted, fmtDate, Good, Plain } from './backupCards';
import type { Conversation, MessageBackup } from './backupFiles';
import type { BackupPreview, RestoreResult } from './backups';

export interface RestoreMessagesModalProps {
  show: boolean;
  close(): void;
  backups: readonly MessageBackup[];
  onLoad(path: string): Promise<BackupPreview>;
  onRestore(path: string): Promise<RestoreResult>;
}

interface Look {
  preview?: BackupPreview;
  result?: Pick<RestoreResult, 'added' | 'error'>;
}
type Busy = { path: string; phase: 'load' | 'restore' } | null;

const failed = (error: unknown, otherwise: string): string => (error as Error).message || otherwise;

/** Brings messages back from a backup on this phone, once it was compared with what is here. */
export function RestoreMessagesModal({
  show,
  close,
  backups,
  onLoad,
  onRestore,
}: RestoreMessagesModalProps): ReactElement {
  const [given, setGiven] = useState(backups);
  const [looks, setLooks] = useState<Record<string, Look>>({});
  const [busy, setBusy] = useState<Busy>(null);
  if (backups !== given) {
    setGiven(backups); // each opening has a list of its own
    setLooks({});
  }
  const look = (path: string, seen: Look): void => setLooks((all) => ({ ...all, [path]: seen }));

  const load = (path: string): Promise<BackupPreview> =>
    onLoad(path).catch((error): BackupPreview => ({ ok: false, error: failed(error, 'Load failed') }));
  const doLoad = async (path: string): Promise<void> => {
    setBusy({ path, phase: 'load' });
    const preview = await load(path);
    look(path, { preview });
    setBusy(null);
  };
  const doRestore = async (path: string): Promise<void> => {
    setBusy({ path, phase: 'restore' });
    const result = await onRestore(path).catch(
      (error): RestoreResult => ({ ok: false, added: 0, error: failed(error, 'Restore failed') }),
    );
    const preview = await load(path);
    look(path, { result, preview });
    setBusy(null);
  };
  return (
    <BackupDialog show={show} title="Restore messages" close={close} empty="No message backups found on this device.">
      {backups.map((backup) => (
        <Card
          key={backup.path}
          backup={backup}
          look={looks[backup.path] ?? {}}
          phase={busy?.path === backup.path ? busy.phase : null}
          isBusy={busy !== null}
          load={() => void doLoad(backup.path)}
          restore={() => void doRestore(backup.path)}
        />
      ))}
    </BackupDialog>
  );
}

interface CardProps {
  backup: MessageBackup;
  look: Look;
  phase: 'load' | 'restore' | null;
  isBusy: boolean;
  load(): void;
  restore(): void;
}

function Card({ backup, look: { preview, result }, phase, isBusy, load, restore }: CardProps): ReactElement {
  const loaded = preview?.ok ? preview : null;
  const isNone = loaded?.newCount === 0;
  const button = loaded
    ? { label: isNone ? 'None' : `Restore ${loaded.newCount}`, disabled: isBusy || isNone, press: restore }
    : { label: 'Load', disabled: isBusy, press: load };
  return (
    <BackupCard
      date={fmtDate(backup.timestamp) || backup.name}
      line={loaded ? counted(loaded.total, 'message') : 'Load to compare'}
      newCount={loaded?.newCount ?? null}
      button={{ ...button, isFilled: loaded !== null, isBusy: phase !== null }}
    >
      {phase ? <Plain>{phase === 'load' ? 'Loading…' : 'Restoring…'}</Plain> : null}
      {preview && !preview.ok ? <Bad>{preview.error}</Bad> : null}
      {result && !result.error ? <Good>{`Restored ${counted(result.added, 'message')}`}</Good> : null}
      {isNone && !result?.added ? <Plain>All messages already present</Plain> : null}
      {result?.error ? <Bad>{result.error}</Bad> : null}
      {loaded?.contacts.length ? <Conversations list={loaded.contacts} /> : null}
    </BackupCard>
  );
}

const Conversations = ({ list }: { list: readonly Conversation[] }): ReactElement => (
  <ScrollView nestedScrollEnabled style={styles.list}>
    {list.map(({ uri, total, newCount }) => (
      <View key={uri} style={styles.row}>
        <View style={styles.name}>
          <MiddleText style={styles.grey}>{uri}</MiddleText>
        </View>
        <Text style={styles.grey}>
          {counted(total, 'message')}
          {newCount ? <Text style={styles.green}>{` · ${newCount.toLocaleString()} new`}</Text> : null}
        </Text>
      </View>
    ))}
  </ScrollView>
);

const styles = StyleSheet.create({
  list: {
    flexGrow: 0,
    maxHeight: 160,
    paddingTop: 6,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderColor: '#28324a',
  },
  row: { flexDirection: 'row', gap: 12, paddingVertical: 3 },
  name: { flex: 1, minWidth: 0 },
  grey: { fontSize: 13, lineHeight: 18, color: '#8a97b0', fontVariant: ['tabular-nums'] },
  green: { fontWeight: '700', color: '#2bd9a4' },
});
