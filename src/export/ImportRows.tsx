import { type ReactElement, type ReactNode, useEffect, useRef } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../core/ui/DialogButton';
import { useModalColors } from '../core/ui/paperTheme';
import { activeList, contactTrain, dayLabel, monthLabel, sums } from './importDates';
import type { Choice, ImportState } from './useImport';

export interface PillProps {
  label: string;
  count?: number;
  active: boolean;
  /** For what is chosen first: kind, category, filters. */
  kindStyle?: boolean;
  onPress(): void;
}

export function Pill({ label, count, active, kindStyle = false, onPress }: PillProps): ReactElement {
  const { panel, textPrimary, textSecondary } = useModalColors();
  const color = active ? '#FFFFFF' : textPrimary;
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-pressed={active}
      onPress={onPress}
      style={[styles.pill, { backgroundColor: active ? (kindStyle ? '#337ab7' : '#2E7D32') : panel }]}
    >
      <Text style={[styles.text, { color }]}>
        {label}
        {count === undefined ? null : (
          <Text
            style={[styles.count, { color: active ? '#FFFFFF' : textSecondary }]}
          >{`  ${count.toLocaleString()}`}</Text>
        )}
      </Text>
    </Pressable>
  );
}

interface PillRowProps {
  label: string;
  /** It comes below what was pressed, perhaps out of sight. */
  isFurther?: boolean;
  children: ReactNode;
}

export function PillRow({ label, isFurther = false, children }: PillRowProps): ReactElement {
  const { textSecondary } = useModalColors();
  const row = useRef<View>(null);
  useEffect(() => {
    const element = row.current as unknown as Scrollable | null; // typed for older phones
    if (isFurther) element?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  }, [isFurther]);
  return (
    <View ref={row} role="group" aria-label={label}>
      <Text style={[styles.label, { color: textSecondary }]}>{label}</Text>
      <ScrollView horizontal showsHorizontalScrollIndicator={false} contentContainerStyle={styles.row}>
        {children}
      </ScrollView>
    </View>
  );
}

interface Scrollable {
  scrollIntoView(where: { block: 'nearest'; behavior: 'smooth' }): void;
}

interface ItemRowsProps {
  source: ImportState;
  choice: Choice;
  categories: Record<string, string>;
  choose(choice: Choice): void;
}

/** By category, contact and date. A second press takes a choice back. */
export function ItemRows({ source: { index, newItems }, choice, categories, choose }: ItemRowsProps): ReactElement {
  const { kind, category, contact, year, month, day } = choice;
  const train = contactTrain(newItems);
  const days = activeList(index, kind, category);
  const years = sums(days, 4).sort((one, other) => (one.day < other.day ? 1 : -1));
  const newDays = newItems.filter((item) => !contact || item.contact === contact).map((item) => item.day);
  const hasNewIn = (period: string | null): period is string =>
    period !== null && newDays.some((one) => one.startsWith(period));
  const toggled = (one: string, chosen: string | null): string | null => (one === chosen ? null : one);
  return (
    <>
      <PillRow label="Category">
        {Object.entries(categories).map(([id, label]) => (
          <Pill
            key={id}
            kindStyle
            label={label}
            active={id === category}
            onPress={() => choose({ kind, category: id, contact: null, year: null, month: null, day: null })}
          />
        ))}
      </PillRow>
      {train.length ? (
        <PillRow label="Contact">
          <Pill label="All" active={!contact} onPress={() => choose({ ...choice, contact: null })} />
          {train.map((one) => (
            <Pill
              key={one.contact}
              label={one.contact}
              count={one.count}
              active={one.contact === contact}
              onPress={() => choose({ ...choice, contact: toggled(one.contact, contact) })}
            />
          ))}
        </PillRow>
      ) : null}
      <PillRow label="Year">
        {years.length ? (
          years.map((one) => (
            <Pill
              key={one.day}
              label={one.day}
              count={one.count}
              active={one.day === year}
              onPress={() => choose({ ...choice, year: toggled(one.day, year), month: null, day: null })}
            />
          ))
        ) : (
          <Text style={styles.text}>No dated items</Text>
        )}
      </PillRow>
      {hasNewIn(year) ? (
        <PillRow isFurther label="Month">
          {sums(days, 7, year).map((one) => (
            <Pill
              key={one.day}
              label={`${monthLabel(one.day)} ${year}`}
              count={one.count}
              active={one.day === month}
              onPress={() => choose({ ...choice, month: toggled(one.day, month), day: null })}
            />
          ))}
        </PillRow>
      ) : null}
      {hasNewIn(month) ? (
        <PillRow isFurther label="Day">
          {sums(days, 10, month).map((one) => (
            <Pill
              key={one.day}
              label={dayLabel(one.day)}
              count={one.count}
              active={one.day === day}
              onPress={() => choose({ ...choice, day: toggled(one.day, day) })}
            />
          ))}
        </PillRow>
      ) : null}
    </>
  );
}

interface ContactRowsProps {
  all: readonly string[];
  visible: readonly string[];
  selected: ReadonlySet<string>;
  select(chosen: Set<string>): void;
  filters: { skipsPstn: boolean; skipsConference: boolean };
  setFilters(filters: ContactRowsProps['filters']): void;
}

export function ContactRows({ all, visible, selected, select, filters, setFilters }: ContactRowsProps): ReactElement {
  const { textSecondary } = useModalColors();
  const { skipsPstn, skipsConference } = filters;
  const toggle = (address: string): void => {
    const next = new Set(selected);
    if (!next.delete(address)) next.add(address);
    select(next);
  };
  return (
    <>
      <PillRow label="Filter">
        <Pill
          kindStyle
          label="Skip PSTN"
          active={skipsPstn}
          onPress={() => setFilters({ ...filters, skipsPstn: !skipsPstn })}
        />
        <Pill
          kindStyle
          label="Skip conference"
          active={skipsConference}
          onPress={() => setFilters({ ...filters, skipsConference: !skipsConference })}
        />
      </PillRow>
      <View style={styles.line}>
        <Text
          style={[styles.label, { color: textSecondary }]}
        >{`New contacts (${selected.size}/${visible.length})`}</Text>
        {visible.length ? (
          <View style={styles.row}>
            <DialogButton compact mode="text" label="All" onPress={() => select(new Set(visible))} />
            <DialogButton compact mode="text" label="None" onPress={() => select(new Set())} />
          </View>
        ) : null}
      </View>
      <View style={styles.wrapping}>
        {visible.map((address) => (
          <Pill key={address} label={address} active={selected.has(address)} onPress={() => toggle(address)} />
        ))}
      </View>
      {visible.length ? null : (
        <Text style={styles.text}>
          {all.length
            ? 'All new contacts filtered out (PSTN / conference).'
            : 'No new contacts — all are already in your address book.'}
        </Text>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  pill: { minHeight: 36, justifyContent: 'center', paddingHorizontal: 14, borderRadius: 18 },
  text: { fontSize: 14, lineHeight: 20 },
  count: { fontSize: 12 },
  label: { marginBottom: 4, fontSize: 12, lineHeight: 16 },
  row: { flexDirection: 'row', gap: 8 },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  wrapping: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
