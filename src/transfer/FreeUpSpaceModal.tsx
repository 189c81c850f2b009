/*
 * Shows what files take up on this device, narrows them by kind, contact and age, and removes the
 * selection. The inventory is loaded once when the form mounts and again after each removal, while
 * the selection is worked out anew on every render from inventory and filter. That keeps count,
 * size, warning and button label in step without further state. The form stays open after a
 * removal, shows its result on top and allows another round.
 */
import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { Choices } from '../core/ui/Choices';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { useModalColors } from '../core/ui/paperTheme';
import { PlatformToggle } from '../core/ui/PlatformToggle';
import type { FileKind } from '../foundation/fileKinds';
import { beautySize } from '../foundation/fileSizes';
import { ContactChoice } from './ContactChoice';
import { periods } from './periods';
import {
  type FreedSpace,
  type FreeSpaceFilter,
  type FreeSpaceInventory,
  selectTransfers,
  type StoredTransfer,
} from './freeSpaceRules';

export interface FreeUpSpaceModalProps {
  show: boolean;
  close(): void;
  loadInventory(): Promise<FreeSpaceInventory>;
  /**
   * Null means that there is nothing to report, and then no result is shown.
   */
  freeUpSpace(rows: StoredTransfer[], filter: FreeSpaceFilter, announce: boolean): Promise<FreedSpace | null>;
}

/**
 * The value goes into the filter as it stands; undefined stands for no limit by kind.
 */
const kinds: { value: FileKind | undefined; label: string }[] = [
  { value: undefined, label: 'All' },
  { value: 'image', label: 'Photos' },
  { value: 'video', label: 'Videos' },
  { value: 'audio', label: 'Audio' },
  { value: 'other', label: 'Other' },
];
/**
 * Same pattern as the kinds: undefined leaves the age open, the others come from the shared
 * periods without their first entry.
 */
const ages = [
  { value: undefined, label: 'Any age' },
  ...periods.slice(1), // what came today is still of use
];

/** Removes files from the phone and keeps their messages, which can fetch them again. */
export const FreeUpSpaceModal = ({ show, ...form }: FreeUpSpaceModalProps): ReactElement => (
  <DialogWindow visible={show} onBack={form.close} onBackdropPress={form.close}>
    <Form {...form} />
  </DialogWindow>
);

function Form({ close, freeUpSpace, loadInventory }: Omit<FreeUpSpaceModalProps, 'show'>): ReactElement {
  // Null means still loading and shows the spinner. An inventory without rows is something else:
  // it says that there are no files.
  const [inventory, setInventory] = useState<FreeSpaceInventory | null>(null);
  // Starts empty, so all three choices begin at their undefined entry. Each of them replaces its
  // own field and copies the others.
  const [filter, setFilter] = useState<FreeSpaceFilter>({});
  const [everywhere, setEverywhere] = useState(true);
  const [result, setResult] = useState<FreedSpace | null>(null);
  const [isBusy, setBusy] = useState(false);
  // Taken once and kept over all renders. With a fresh time on each render a file could cross the
  // age limit while the user reads the count.
  const [openedAt] = useState(() => Date.now());
  // Lets the effect below run on mount alone and still call the loadInventory of the newest
  // render.
  const load = useEffectEvent(() => loadInventory());
  useEffect(() => void load().then(setInventory), []);

  const rows = inventory?.rows ?? [];
  const chosen = selectTransfers(rows, filter, openedAt);
  // How many of the selected files could not be fetched again. Above 0 it brings up the bold
  // warning, worded for one file or for several.
  const lost = chosen.filter(({ isLastCopy }) => isLastCopy).length;
  // Being busy disables the button until the removal and the new inventory are both through, so a
  // second press can't start on rows that are already gone.
  const remove = async (): Promise<void> => {
    setBusy(true);
    // Takes all the rows together with the filter, not the selection made above. A null result
    // also clears the panel of an earlier round.
    setResult(await freeUpSpace(rows, filter, everywhere));
    // Without this the removed files would still be counted and offered for removal.
    setInventory(await loadInventory());
    setBusy(false);
  };
  return (
    <DialogCard
      title="Free up space"
      buttons={
        <>
          <DialogButton mode="outlined" label="Close" onPress={close} />
          <DialogButton
            destructive
            loading={isBusy}
            disabled={isBusy || chosen.length === 0}
            label={chosen.length > 0 ? `Remove ${sizeOf(chosen)}` : 'Remove'}
            onPress={() => void remove()}
          />
        </>
      }
    >
      {result ? <Result result={result} everywhere={everywhere} /> : null}
      {!inventory ? <ActivityIndicator accessibilityLabel="Looking for files" style={styles.wait} /> : null}
      {inventory && rows.length === 0 ? <Text style={styles.text}>There are no files on this device.</Text> : null}
      {inventory && rows.length > 0 ? (
        <>
          <View>
            <Text role="status" style={[styles.text, styles.bold]}>
              {`${countOf(chosen.length)}, ${sizeOf(chosen)}`}
            </Text>
            <Text style={styles.note}>Messages stay, and can fetch their files again while the server has them.</Text>
            {lost > 0 ? (
              <Text style={[styles.note, styles.bold]}>
                {`${countOf(lost)} would be gone for good: the server no longer has ${lost === 1 ? 'it' : 'them'}.`}
              </Text>
            ) : null}
          </View>
          <Choices
            label="Kind"
            choices={kinds}
            chosen={filter.kind}
            choose={(kind) => setFilter({ ...filter, kind })}
          />
          <ContactChoice
            inventory={inventory}
            chosen={filter.contact}
            choose={(contact) => setFilter({ ...filter, contact })}
          />
          <Choices
            label="Older than"
            choices={ages}
            chosen={filter.olderThanDays}
            choose={(olderThanDays) => setFilter({ ...filter, olderThanDays })}
          />
          <PlatformToggle label="On my other devices too" value={everywhere} onValueChange={setEverywhere} />
        </>
      ) : null}
    </DialogCard>
  );
}

/**
 * Sums up one removal: the space gained, then what it means for the other devices if they were
 * included, then the failures if there were any. The status role lets screen readers announce it
 * when it appears.
 */
function Result({ result, everywhere }: { result: FreedSpace; everywhere: boolean }): ReactElement {
  const { isDark } = useModalColors();
  const { announced, errors, freed } = result;
  return (
    <View role="status" style={[styles.result, { backgroundColor: isDark ? '#1F3D2B' : '#E6F4EA' }]}>
      <Text style={[styles.text, styles.bold]}>{`${beautySize(freed)} freed`}</Text>
      {everywhere ? (
        <Text style={styles.note}>
          {announced ? 'Your other devices follow.' : 'Your other devices keep their files: this one is offline.'}
        </Text>
      ) : null}
      {errors > 0 ? <Text style={styles.note}>{`${countOf(errors)} could not be removed.`}</Text> : null}
    </View>
  );
}

/**
 * Only 1 is singular, so 0 gives "0 files".
 */
const countOf = (files: number): string => (files === 1 ? '1 file' : `${files} files`);
/**
 * Starts from 0, so an empty selection has a size as well.
 */
const sizeOf = (rows: StoredTransfer[]): string => beautySize(rows.reduce((sum, { size }) => sum + size, 0));

const styles = StyleSheet.create({
  wait: { marginVertical: 24 },
  text: { fontSize: 16, lineHeight: 22 },
  bold: { fontWeight: 'bold' },
  note: { fontSize: 14, lineHeight: 20 },
  result: { padding: 12, borderRadius: 8 },
});
