import { memo, type ReactElement, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { useWindowSize } from '../../../core/ui/screen';
import { composerColors } from '../composing/composerColors';
import { useArrowKeys } from './arrowKeys';
import { emojiCategories } from './emojis';

export interface EmojiPickerProps {
  visible: boolean;
  height?: number;
  onSelect(emoji: string): void;
}

const CELL = 44;
const LEAST_COLUMNS = 6;

/** A keyboard of emojis. It opens where it was left, and stays for more than one. */
export const EmojiPicker = memo(function EmojiPicker({ height, onSelect, visible }: EmojiPickerProps) {
  const size = useWindowSize();
  const [activeCategory, setActiveCategory] = useState('smileys');
  const { emojis, key } = emojiCategories.find((category) => category.key === activeCategory) ?? emojiCategories[0];
  const columns = emojiColumns(size.width);
  const keyStop = useArrowKeys(columns);
  if (!visible) return null;
  const { bar } = composerColors();
  return (
    <View style={{ height: height ?? Math.min(280, 0.4 * size.height), backgroundColor: bar }}>
      <Tabs active={key} onSelect={setActiveCategory} />
      <ScrollView key={key} contentContainerStyle={[styles.grid, { width: columns * CELL }]}>
        {emojis.map((emoji, place) => (
          <Pressable
            key={emoji}
            {...keyStop(place)}
            role="button"
            aria-label={emoji}
            onPress={() => onSelect(emoji)}
            style={({ pressed }) => [styles.cell, pressed && styles.pressed]}
          >
            <Text style={styles.emoji}>{emoji}</Text>
          </Pressable>
        ))}
      </ScrollView>
    </View>
  );
});

export const emojiColumns = (windowWidth: number): number =>
  Math.max(LEAST_COLUMNS, Math.floor((windowWidth - 16) / CELL));

const Tabs = ({ active, onSelect }: { active: string; onSelect(key: string): void }): ReactElement => (
  <View role="tablist" aria-label="Emoji categories" style={styles.tabs}>
    {emojiCategories.map(({ key, label }) => (
      <Pressable
        key={key}
        role="tab"
        aria-label={key}
        aria-selected={key === active}
        onPress={() => onSelect(key)}
        style={[styles.tab, key === active && styles.active]}
      >
        <Text style={styles.sign}>{label}</Text>
      </Pressable>
    ))}
  </View>
);

const styles = StyleSheet.create({
  tabs: { flexDirection: 'row' },
  tab: {
    flex: 1,
    height: CELL,
    alignItems: 'center',
    justifyContent: 'center',
    borderBottomWidth: 2,
    borderBottomColor: 'transparent',
  },
  active: { borderBottomColor: '#2196F3' },
  sign: { fontSize: 20, lineHeight: 26 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', alignSelf: 'center', paddingVertical: 4 },
  cell: { width: CELL, height: CELL, alignItems: 'center', justifyContent: 'center' },
  pressed: { transform: [{ scale: 1.25 }] },
  emoji: { fontSize: 28, lineHeight: 36 },
});
