import { type ReactElement, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Divider, Text } from 'react-native-paper';
import type { Contact } from '../../contacts/contact';
import { Dialog } from '../../core/ui/Dialog';
import { DialogButton } from '../../core/ui/DialogButton';
import { useModalColors } from '../../core/ui/paperTheme';
import { Belongings } from '../../foundation/belongings';
import { twoDigits } from '../../foundation/clockTexts';
import type { ActiveShareRow } from '../../location/state';
import { MapButton } from './MapButton';

export interface ActiveLocationSharesProps {
  show: boolean;
  rows: readonly ActiveShareRow[];
  /** Only what is shared with this contact. */
  filterUri: string | null;
  allContacts: readonly Contact[];
  close(): void;
  stopShare(row: ActiveShareRow): void;
  /** Also what the filter hides. */
  stopAll(): void;
  pauseShare(row: ActiveShareRow): void;
  resumeShare(row: ActiveShareRow): void;
}

/** "2h 5m left", "4m 03s left"; empty when nobody knows. */
export function formatTimeLeft(expiresAt: number | null, now: number): string {
  if (!expiresAt) return '';
  const left = Math.max(0, expiresAt - now);
  if (left === 0) return 'expiring…';
  const seconds = Math.floor(left / 1000);
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor((seconds % 3600) / 60)];
  if (hours > 0) return `${hours}h ${minutes}m left`;
  return minutes > 0 ? `${minutes}m ${twoDigits(seconds % 60)}s left` : `${seconds}s left`;
}

/** Everything that the user shares now, from any of their devices. */
export function ActiveLocationSharesModal(props: ActiveLocationSharesProps): ReactElement {
  const { allContacts, close, filterUri, show } = props;
  const now = useNow(show);
  const rows = props.rows
    .filter(({ uri }) => filterUri === null || uri === filterUri)
    .map((row) => ({ row, ...namesOf(row, allContacts), left: formatTimeLeft(row.expiresAt, now) }));
  const toggle = ({ row }: NamedRow): void => {
    if (row.paused) props.resumeShare(row);
    else props.pauseShare(row);
    close();
  };
  const [only] = rows;
  return (
    <Dialog
      visible={show}
      title="Location sessions"
      onBack={close}
      onBackdropPress={close}
      buttons={
        !only ? null : rows.length > 1 ? (
          <DialogButton
            label="Stop all"
            accessibilityLabel="Stop all location sessions"
            icon="map-marker-off"
            onPress={() => props.stopAll()}
          />
        ) : (
          <>
            {only.row.owned ? (
              <DialogButton
                mode="outlined"
                label={only.row.paused ? 'Resume' : 'Pause'}
                accessibilityLabel={toggleLabel(only)}
                icon={only.row.paused ? 'play' : 'pause'}
                onPress={() => toggle(only)}
              />
            ) : null}
            <DialogButton
              label="Stop"
              accessibilityLabel={`Stop ${only.label} with ${only.name}`}
              icon="map-marker-off"
              onPress={() => props.stopShare(only.row)}
            />
          </>
        )
      }
    >
      {rows.length === 1 ? (
        <View>
          <Text style={styles.summary}>{`${only!.label} with ${only!.name}${pausedMark(only!)}`}</Text>
          <Text style={[styles.small, styles.centred]}>{only!.left}</Text>
        </View>
      ) : (
        rows.map((named, place) => (
          <View key={named.row.sessionId}>
            {place > 0 ? <Divider style={styles.divider} /> : null}
            <ShareRow {...named} toggle={() => toggle(named)} stop={() => props.stopShare(named.row)} />
          </View>
        ))
      )}
    </Dialog>
  );
}

interface NamedRow {
  row: ActiveShareRow;
  /** "Sharing", "Meet-up" */
  label: string;
  name: string;
  left: string;
}

const toggleLabel = ({ label, name, row }: NamedRow): string =>
  `${row.paused ? 'Resume' : 'Pause'} ${label} with ${name}`;
const pausedMark = ({ row }: NamedRow): string => (row.paused ? '  • paused' : '');

const namesOf = ({ type, uri }: ActiveShareRow, contacts: readonly Contact[]): Pick<NamedRow, 'label' | 'name'> => ({
  label: type === 'meet' ? 'Meet-up' : 'Sharing',
  name: contacts.find((contact) => contact.uri === uri)?.name || uri || 'unknown',
});

function ShareRow({ stop, toggle, ...named }: NamedRow & { stop(): void; toggle(): void }): ReactElement {
  const { label, left, name, row } = named;
  const { textSecondary } = useModalColors();
  return (
    <View style={styles.row}>
      <View style={styles.texts}>
        <Text numberOfLines={2} style={styles.title}>{`${name}  ·  ${label}${pausedMark(named)}`}</Text>
        <Text style={[styles.small, { color: textSecondary }]}>{left}</Text>
      </View>
      {row.owned ? (
        <MapButton
          icon={row.paused ? 'play' : 'pause'}
          label={toggleLabel(named)}
          size={36}
          glyph={20}
          onPress={toggle}
        />
      ) : null}
      <DialogButton
        compact
        mode="outlined"
        label="Stop"
        accessibilityLabel={`Stop ${label} with ${name}`}
        icon="map-marker-off"
        onPress={stop}
      />
    </View>
  );
}

/** Moves on with each second while somebody looks. */
function useNow(isShown: boolean): number {
  const [now, setNow] = useState(() => Date.now());
  useEffect(() => {
    if (!isShown) return;
    const owned = new Belongings();
    owned.after(0, () => setNow(Date.now()));
    owned.every(1000, () => setNow(Date.now()));
    return () => owned.release();
  }, [isShown]);
  return now;
}

const styles = StyleSheet.create({
  summary: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  centred: { textAlign: 'center' },
  small: { minHeight: 17, fontSize: 12, lineHeight: 17 },
  divider: { marginBottom: 8 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  texts: { flex: 1 },
  title: { fontSize: 15, lineHeight: 20 },
});
