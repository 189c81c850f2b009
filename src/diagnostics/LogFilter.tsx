import type { ReactElement, ReactNode } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { useModalColors } from '../core/ui/paperTheme';
import { TouchMargin } from '../core/ui/TouchMargin';
import { formatBytes } from '../foundation/fileSizes';
import { type TagCount, type TaggedLog, UNTAGGED } from './logTags';

type Tags = ReadonlySet<string>;
const nothing: Tags = new Set();

const toggled = (tags: Tags, tag: string): Tags => {
  const others = [...tags].filter((one) => one !== tag);
  return new Set(tags.has(tag) ? others : [...others, tag]);
};

export interface LogFilterProps {
  log: TaggedLog;
  /** Of the text. */
  size: number;
  selected: Tags;
  refinedBy: Tags;
  select(tags: Tags): void;
  refine(tags: Tags): void;
}

export function LogFilter({ log, size, selected, refinedBy, select, refine }: LogFilterProps): ReactElement {
  const { textSecondary } = useModalColors();
  const count = log.nonEmptyLineCount;
  const subTags = log.getSubTags(selected);
  const pill = (tag: TagCount, isFirstChoice: boolean): ReactElement => {
    const [tags, change] = isFirstChoice ? [selected, select] : [refinedBy, refine];
    const text = tag.name === UNTAGGED ? 'untagged' : tag.name;
    const verb = !isFirstChoice ? 'Refine by' : 'Filter';
    return (
      <TagPill
        key={tag.name}
        text={`${text} (${tag.count})`}
        label={tag.name === UNTAGGED ? `Filter untagged lines (${tag.count})` : `${verb} ${tag.name} (${tag.count})`}
        color={isFirstChoice ? '#337ab7' : '#2E7D32'}
        isOn={tags.has(tag.name)}
        onPress={() => change(toggled(tags, tag.name))}
      />
    );
  };
  return (
    <View style={styles.bar}>
      <Row
        text={`${formatBytes(size)} · ${count.toLocaleString()} line${count === 1 ? '' : 's'}`}
        color={textSecondary}
        clearLabel={selected.size ? 'Clear filter' : null}
        clear={() => select(nothing)}
      />
      <Pills>
        {log.untaggedCount ? pill({ name: UNTAGGED, count: log.untaggedCount }, true) : null}
        {log.tags.map((tag) => pill(tag, true))}
      </Pills>
      {subTags.length ? (
        <>
          <Row
            text="Filter results"
            color={textSecondary}
            clearLabel={refinedBy.size ? 'Clear sub filter' : null}
            clear={() => refine(nothing)}
          />
          <Pills>{subTags.map((tag) => pill(tag, false))}</Pills>
        </>
      ) : null}
    </View>
  );
}

interface RowProps {
  text: string;
  color: string;
  clearLabel: string | null;
  clear(): void;
}

function Row({ text, color, clearLabel, clear }: RowProps): ReactElement {
  const { link } = useModalColors();
  return (
    <View style={styles.row}>
      <Text style={[styles.status, { color }]}>{text}</Text>
      {clearLabel ? (
        <Pressable role="button" aria-label={clearLabel} onPress={clear}>
          <TouchMargin by={8} />
          <Text style={[styles.status, { color: link }]}>Clear</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

const Pills = ({ children }: { children: ReactNode }): ReactElement => (
  <ScrollView style={styles.scroll} contentContainerStyle={styles.pills}>
    {children}
  </ScrollView>
);

interface TagPillProps {
  text: string;
  label: string;
  color: string;
  isOn: boolean;
  onPress(): void;
}

function TagPill({ text, label, color, isOn, onPress }: TagPillProps): ReactElement {
  const { textPrimary } = useModalColors();
  return (
    <Pressable
      role="switch"
      aria-label={label}
      aria-checked={isOn}
      onPress={onPress}
      style={[styles.pill, { borderColor: color }, isOn && { backgroundColor: color }]}
    >
      <Text style={[styles.pillText, { color: isOn ? '#FFFFFF' : textPrimary }]}>{text}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  bar: { paddingHorizontal: 12, paddingVertical: 6, gap: 4 },
  row: { zIndex: 1, flexDirection: 'row', justifyContent: 'space-between', paddingVertical: 4 },
  status: { fontSize: 12, lineHeight: 18 },
  scroll: { flexGrow: 0, maxHeight: 84 },
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  pill: { paddingHorizontal: 9, paddingVertical: 4, borderWidth: 1, borderRadius: 12 },
  pillText: { fontSize: 12, lineHeight: 16 },
});
