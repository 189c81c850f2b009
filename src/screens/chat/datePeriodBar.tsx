import { type ReactElement, useEffect, useRef } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { darkMode } from '../../core/ui/darkMode';
import { countText, type Period, type Pill, type Pills } from './datePills';

interface DatePeriodBarProps {
  pills: Pills;
  selected: Period;
  onSelect(id: string): void;
}

/** Narrows what is listed to a year, then to one of its months and days. */
export function DatePeriodBar({ pills, selected, onSelect }: DatePeriodBarProps): ReactElement {
  const { dateDay, dateMonth, dateYear } = selected;
  const { isDark } = darkMode.getTheme();
  return (
    <View style={[styles.bar, isDark ? styles.night : styles.day]}>
      <PillRow title="Year" pills={pills.years} selected={dateYear} empty="No dates yet." onSelect={onSelect} />
      {dateYear ? (
        <PillRow
          title="Month"
          pills={pills.months}
          selected={dateMonth}
          empty="No months in this year."
          onSelect={onSelect}
        />
      ) : null}
      {dateMonth ? (
        <PillRow title="Day" pills={pills.days} selected={dateDay} empty="No days in this month." onSelect={onSelect} />
      ) : null}
    </View>
  );
}

interface PillRowProps {
  title: string;
  pills: readonly Pill[];
  selected: string | null;
  /** Stands there instead of pills. */
  empty: string;
  onSelect(id: string): void;
}

function PillRow({ title, pills, selected, empty, onSelect }: PillRowProps): ReactElement {
  const { textSecondary } = darkMode.getTheme();
  return (
    <View style={styles.row} role="radiogroup" aria-label={title}>
      <Text style={[styles.title, { color: textSecondary }]}>{title}</Text>
      {pills.length > 0 ? (
        <PillList pills={pills} selected={selected} onSelect={onSelect} />
      ) : (
        <Text style={[styles.empty, { color: textSecondary }]}>{empty}</Text>
      )}
    </View>
  );
}

/** The selected one is brought to the middle. */
function PillList({ pills, selected, onSelect }: Pick<PillRowProps, 'pills' | 'selected' | 'onSelect'>): ReactElement {
  const list = useRef<ScrollView>(null);
  const chosen = useRef<View>(null);
  useEffect(() => {
    const frame = list.current?.getNativeScrollRef();
    if (!selected || !frame || !chosen.current) return;
    const { offsetLeft, offsetWidth } = chosen.current;
    list.current!.scrollTo({ x: offsetLeft + (offsetWidth - frame.clientWidth) / 2 });
  }, [selected]);
  return (
    <ScrollView
      ref={list}
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={styles.pills}
    >
      {pills.map((pill) => {
        const isSelected = pill.id === selected;
        return (
          <View key={pill.id} ref={isSelected ? chosen : null}>
            <PillButton pill={pill} isSelected={isSelected} onPress={() => onSelect(pill.id)} />
          </View>
        );
      })}
    </ScrollView>
  );
}

function PillButton({
  pill: { count, label },
  isSelected,
  onPress,
}: {
  pill: Pill;
  isSelected: boolean;
  onPress(): void;
}): ReactElement {
  const { isDark, textPrimary } = darkMode.getTheme();
  const counted = countText(count);
  return (
    <Pressable
      role="radio"
      aria-checked={isSelected}
      aria-label={`${label} ${counted}`.trim()}
      onPress={onPress}
      style={[styles.pill, isDark ? styles.nightPill : styles.dayPill, isSelected && styles.selected]}
    >
      <Text style={[styles.label, { color: isSelected ? 'white' : textPrimary }]}>
        {label}
        {counted ? <Text style={[styles.count, isSelected && styles.selectedCount]}> {counted}</Text> : null}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  bar: { paddingVertical: 4, borderBottomWidth: StyleSheet.hairlineWidth },
  day: { backgroundColor: '#F7F8FA', borderBottomColor: 'rgba(0,0,0,0.12)' },
  night: { backgroundColor: '#1A1A1A', borderBottomColor: 'rgba(255,255,255,0.14)' },
  row: { flexDirection: 'row', alignItems: 'center', minHeight: 40 },
  title: { width: 60, paddingLeft: 12, fontSize: 10, letterSpacing: 0.5, textTransform: 'uppercase' },
  empty: { fontSize: 13, paddingHorizontal: 8 },
  pills: { alignItems: 'center', gap: 6, paddingRight: 12 },
  pill: { height: 30, justifyContent: 'center', paddingHorizontal: 12, borderRadius: 15, borderWidth: 1 },
  dayPill: { backgroundColor: 'rgba(0,0,0,0.03)', borderColor: 'rgba(0,0,0,0.10)' },
  nightPill: { backgroundColor: 'rgba(255,255,255,0.06)', borderColor: 'rgba(255,255,255,0.16)' },
  selected: { backgroundColor: '#436294', borderColor: '#436294' },
  label: { fontSize: 13, lineHeight: 18 },
  count: { fontSize: 11, opacity: 0.65 },
  selectedCount: { color: 'white', opacity: 0.85 },
});
