import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { useModalColors } from '../core/ui/paperTheme';
import { isConferenceUri } from '../foundation/addresses';
import { ContactRows, ItemRows, Pill, PillRow } from './ImportRows';
import { periodLabel } from './importDates';
import { importNotes } from './importNotes';
import type { OfferedExport } from './state';
import { type Choice, type ImportDestination, type ImportState, useImport } from './useImport';

const kinds = { contacts: 'Contacts', messages: 'Messages', files: 'Files' } as const;
export const categories: Record<Choice['kind'], Record<string, string>> = {
  contacts: {},
  messages: { all: 'All', text: 'Text', links: 'Links', location: 'Location' },
  files: { all: 'All', image: 'Images', audio: 'Audio', video: 'Video', other: 'Other' },
};
const anyTime = { year: null, month: null, day: null };
const first: Choice = { kind: 'messages', category: 'all', contact: null, ...anyTime };

/** Telephone numbers stand in contacts with a domain and without one. */
export const isPstnUri = (address: string): boolean => /^\+\d+(@|$)/.test(address);

interface Filters {
  skipsPstn: boolean;
  skipsConference: boolean;
}

export interface ImportDataModalProps extends ImportDestination {
  offered: OfferedExport | null;
  close(): void;
  beginDnd(): Promise<void>;
  endDnd(): Promise<void>;
}

/** Opens by itself when another device of the user offers what it has. */
export function ImportDataModal({ offered, close, beginDnd, endDnd, ...to }: ImportDataModalProps): ReactElement {
  const [filters, setFilters] = useState<Filters>({ skipsPstn: true, skipsConference: true });
  const begin = useEffectEvent(() => void beginDnd().catch(() => undefined));
  const end = useEffectEvent(() => void endDnd().catch(() => undefined));
  const opening = offered && `${offered.server} ${offered.key}`;
  useEffect(() => {
    if (!opening) return;
    begin();
    return () => end();
  }, [opening]);
  return (
    <DialogWindow visible={offered !== null} onBack={close} onBackdropPress={close}>
      {offered ? (
        <Importer key={opening} offered={offered} close={close} to={to} filters={filters} setFilters={setFilters} />
      ) : null}
    </DialogWindow>
  );
}

interface ImporterProps {
  offered: OfferedExport;
  close(): void;
  to: ImportDestination;
  filters: Filters;
  setFilters(filters: Filters): void;
}

function Importer({ offered, close, to, filters, setFilters }: ImporterProps): ReactElement {
  const [choice, setChoice] = useState(first);
  const source = useImport(offered, choice, to);
  const { summary, isConnecting, isLost, error, newContacts, progress } = source;
  const note = useEffectEvent(() =>
    importNotes(choice, kinds, categories[choice.kind], source).forEach((line) => console.log(line)),
  );
  const isRunning = progress !== null;
  useEffect(() => {
    if (summary) note();
  }, [summary, choice, source.newItems, source.preview, source.result, isRunning]);
  const visible = newContacts.filter(
    (address) =>
      !(filters.skipsPstn && isPstnUri(address)) && !(filters.skipsConference && isConferenceUri(address, '')),
  );
  const [selection, setSelection] = useState({ of: '', chosen: new Set<string>() });
  // All of them, until somebody has chosen among exactly these.
  const selected = selection.of === visible.join() ? selection.chosen : new Set(visible);
  const select = (chosen: Set<string>): void => setSelection({ of: visible.join(), chosen });
  const isOfContacts = choice.kind === 'contacts';
  const agent = summary?.device?.useragent || summary?.device?.name;

  return (
    <DialogCard
      title="Data import"
      buttons={
        <>
          {summary && !isLost ? (
            <View style={styles.outcome}>
              <Headline source={source} choice={choice} selected={selected.size} visible={visible.length} />
              {progress ? (
                <Text role="status" style={styles.note}>{`${progress.done} / ${progress.total}`}</Text>
              ) : null}
            </View>
          ) : null}
          <Buttons
            source={source}
            isOfContacts={isOfContacts}
            selectedCount={selected.size}
            close={close}
            start={() => void source.run(isOfContacts ? selected : undefined)}
          />
        </>
      }
    >
      {agent ? <Text style={styles.note}>{`From ${agent}`}</Text> : null}
      {isLost ? <Failure>The other phone stopped sharing — connection lost.</Failure> : null}
      {error ? <Failure>{error}</Failure> : null}
      {isConnecting ? (
        <View style={styles.waiting}>
          <ActivityIndicator />
          <Text style={styles.note}>Reading the other phone…</Text>
        </View>
      ) : null}
      {summary && !isLost ? (
        <>
          <PillRow label="Import">
            {Object.entries(kinds).map(([kind, label]) => (
              <Pill
                key={kind}
                kindStyle
                label={label}
                active={kind === choice.kind}
                onPress={() => setChoice({ ...first, kind: kind as Choice['kind'] })}
              />
            ))}
          </PillRow>
          {isOfContacts ? (
            <ContactRows
              all={newContacts}
              visible={visible}
              selected={selected}
              select={select}
              filters={filters}
              setFilters={(changed) => {
                select(new Set(visible)); // and of what shows then, all again
                setFilters(changed);
              }}
            />
          ) : (
            <ItemRows source={source} choice={choice} categories={categories[choice.kind]} choose={setChoice} />
          )}
        </>
      ) : null}
    </DialogCard>
  );
}

interface HeadlineProps {
  source: ImportState;
  choice: Choice;
  selected: number;
  visible: number;
}

function Headline({ source: { preview, result }, choice, selected, visible }: HeadlineProps): ReactElement {
  const { textSecondary } = useModalColors();
  const label =
    choice.kind === 'contacts'
      ? 'Contacts'
      : [categories[choice.kind][choice.category], periodLabel(choice), choice.contact].filter(Boolean).join(' · ');
  let outcome = '…';
  if (result) {
    const here = result.serverCount - result.newCount;
    const missing = result.cancelled ? 0 : result.newCount - result.imported;
    outcome = `${result.cancelled ? 'Cancelled · added' : 'Added'} ${result.imported} new · ${here} already here`;
    if (missing > 0) outcome += ` · ${missing} could not be added`;
  } else if (choice.kind === 'contacts')
    outcome = visible ? `${selected} of ${visible} new contacts selected` : 'no new contacts';
  else if (preview?.newCount) outcome = `${preview.newCount} new of ${preview.serverCount} will be added`;
  else if (preview) outcome = preview.serverCount ? `all ${preview.serverCount} already imported` : 'nothing here';
  return (
    <View role="status">
      <Text style={styles.headline}>{label}</Text>
      <Text style={[styles.note, { color: textSecondary }]}>{outcome}</Text>
    </View>
  );
}

interface ButtonsProps {
  source: ImportState;
  isOfContacts: boolean;
  selectedCount: number;
  close(): void;
  start(): void;
}

function Buttons({ source, isOfContacts, selectedCount, close, start }: ButtonsProps): ReactElement {
  const { summary, isLost, preview, progress, cancel } = source;
  if (isLost) return <DialogButton label="Close" onPress={close} />;
  if (!summary) return <DialogButton label="Dismiss" onPress={close} />;
  const count = isOfContacts ? selectedCount : (preview?.newCount ?? 0);
  const nothing = isOfContacts ? 'None selected' : preview?.serverCount ? 'All imported' : 'Nothing new';
  const isRunning = progress !== null;
  return (
    <>
      <DialogButton mode="outlined" label={isRunning ? 'Cancel' : 'Close'} onPress={isRunning ? cancel : close} />
      <DialogButton
        label={count ? `Import ${count}` : nothing}
        loading={isRunning}
        disabled={isRunning || !count}
        onPress={start}
      />
    </>
  );
}

function Failure({ children }: { children: string }): ReactElement {
  const { danger } = useModalColors();
  return (
    <Text role="alert" style={[styles.note, { color: danger }]}>
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({
  note: { fontSize: 14, lineHeight: 20 },
  waiting: { gap: 12, paddingVertical: 12, alignItems: 'center' },
  /** Above the buttons, in sight however many rows there are. */
  outcome: { width: '100%' },
  headline: { fontSize: 15, lineHeight: 22, fontWeight: '700' },
});
