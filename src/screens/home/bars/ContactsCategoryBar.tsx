import type { ReactElement } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { darkMode } from '../../../core/ui/darkMode';
import { Icon } from '../../../core/ui/Icon';
import { useWindowSize } from '../../../core/ui/screen';
import type { NavigationItem } from '../homeCategories';

export interface ContactsCategoryBarProps {
  items: NavigationItem[];
  /** The Deleted folder and the graveyard have tabs of their own. */
  isDeletedMode: boolean;
  onPress(key: string): void;
}

const HEIGHT = 58;
const NARROWEST = 60;

/** When not all of them fit, half a tab at the edge tells that there are more. */
function tabWidth(count: number, room: number): number {
  const fitting = room / NARROWEST;
  return count <= fitting ? NARROWEST : room / (Math.floor(fitting - 0.5) + 0.5);
}

/** The tabs of the contact list. They begin at the first one again when the window or the kind of list changes. */
export function ContactsCategoryBar({ items, isDeletedMode, onPress }: ContactsCategoryBarProps): ReactElement {
  const { height, width } = useWindowSize();
  return (
    <ScrollView
      key={`${isDeletedMode} ${Math.round(width)}x${Math.round(height)}`}
      horizontal
      role="tablist"
      aria-label="Contact categories"
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={[styles.bar, { backgroundColor: darkMode.getTheme().background }]}
      contentContainerStyle={styles.tabs}
    >
      {items.map((item) => (
        <Tab key={item.key} item={item} width={tabWidth(items.length, width)} onPress={() => onPress(item.key)} />
      ))}
    </ScrollView>
  );
}

function Tab({ item, width, onPress }: { item: NavigationItem; width: number; onPress(): void }): ReactElement {
  const { icon, selected, title } = item;
  const color = selected ? '#3390EC' : darkMode.getTheme().textSecondary;
  return (
    <Pressable
      role="tab"
      aria-label={title}
      aria-selected={selected}
      onPress={onPress}
      style={[styles.tab, { minWidth: width }]}
    >
      <View style={[styles.pill, selected && styles.selectedPill]}>
        <Icon name={icon} size={24} color={color} />
      </View>
      <Text numberOfLines={1} style={[styles.title, { color, fontWeight: selected ? '600' : '400' }]}>
        {title}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  bar: { flexGrow: 0, flexShrink: 0, height: HEIGHT },
  /** As wide as a phone; on a tablet they stay together in the middle. */
  tabs: { flexGrow: 1, justifyContent: 'center', paddingTop: 6 },
  tab: { flexGrow: 1, alignItems: 'center', maxWidth: 100, paddingHorizontal: 2 },
  pill: { width: 48, height: 26, borderRadius: 13, alignItems: 'center', justifyContent: 'center' },
  selectedPill: { backgroundColor: 'rgba(51,144,236,0.14)' },
  title: { fontSize: 11, lineHeight: 16, letterSpacing: 0 },
});
