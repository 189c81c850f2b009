import type { ReactElement } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { darkMode } from '../../../core/ui/darkMode';
import { Icon } from '../../../core/ui/Icon';
import type { NavigationItem } from '../homeCategories';

export interface ChatFilterSortBarProps {
  filterItems: NavigationItem[];
  sortItems: NavigationItem[];
  onPress(key: string): void;
}

/** Which messages of the open chat are listed. The kinds scroll, the pin at the right end stays. */
export function ChatFilterSortBar({ filterItems, sortItems, onPress }: ChatFilterSortBarProps): ReactElement {
  const filter = (item: NavigationItem): ReactElement => (
    <Filter key={item.key} item={item} onPress={() => onPress(item.key)} />
  );
  return (
    <View
      role="toolbar"
      aria-label="Message filters"
      style={[styles.bar, { backgroundColor: darkMode.getTheme().background }]}
    >
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={styles.filters}
      >
        {filterItems.map(filter)}
      </ScrollView>
      <View style={styles.fixed}>{sortItems.map(filter)}</View>
    </View>
  );
}

function Filter({ item, onPress }: { item: NavigationItem; onPress(): void }): ReactElement {
  const { caption, icon, selected, title } = item;
  const { textPrimary } = darkMode.getTheme();
  return (
    <Pressable role="button" aria-label={title} aria-pressed={selected} onPress={onPress} style={styles.filter}>
      <View style={[styles.disc, selected && styles.selectedDisc]}>
        <Icon name={icon} size={20} color={selected ? 'white' : textPrimary} />
      </View>
      <Text numberOfLines={1} style={[styles.caption, { color: textPrimary }]}>
        {caption ?? title}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', minHeight: 50 },
  filters: { paddingHorizontal: 4 },
  fixed: { flexDirection: 'row', marginHorizontal: 6, borderRadius: 6, backgroundColor: 'rgba(0,0,0,0.04)' },
  filter: { width: 44, paddingVertical: 4, alignItems: 'center' },
  disc: { width: 32, height: 32, borderRadius: 16, alignItems: 'center', justifyContent: 'center' },
  selectedDisc: { backgroundColor: '#436294' },
  caption: { fontSize: 9, lineHeight: 12, letterSpacing: 0 },
});
