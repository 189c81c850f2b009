/*
 * Lets the user pick one contact, or everybody, from a scrolling radio list that shows how much
 * each of them stores. The rows come from the inventory by way of storageByContact, and their
 * order is kept as it arrives. The choice itself lives with the caller, who gets an address or
 * undefined back and passes it in again.
 */
import type { ReactElement } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../core/ui/Icon';
import { useModalColors } from '../core/ui/paperTheme';
import { beautySize } from '../foundation/fileSizes';
import { type FreeSpaceInventory, storageByContact } from './freeSpaceRules';

export interface ContactChoiceProps {
  /**
   * The whole inventory, not what the other filters leave of it, so the sizes in the list stay put
   * while kind or age change.
   */
  inventory: FreeSpaceInventory;
  /** An address; undefined for everybody. */
  chosen: string | undefined;
  choose(address: string | undefined): void;
}

/** Whose files: the largest first. */
export function ContactChoice({ inventory, chosen, choose }: ContactChoiceProps): ReactElement {
  const { panel, textSecondary } = useModalColors();
  // The sum for the first row, over all contacts: files of 3 MB and 2 MB give 5 MB there, whoever
  // is chosen. Without files it is 0.
  const all = inventory.rows.reduce((sum, { size }) => sum + size, 0);
  return (
    <View role="radiogroup" aria-label="Contact" style={styles.group}>
      <Text style={[styles.caption, { color: textSecondary }]}>Contact</Text>
      <ScrollView nestedScrollEnabled style={[styles.list, { backgroundColor: panel }]}>
        <Row name="Everybody" size={all} isChosen={!chosen} choose={() => choose(undefined)} />
        {storageByContact(inventory).map(({ address, name, size }) => (
          <Row key={address} name={name} size={size} isChosen={address === chosen} choose={() => choose(address)} />
        ))}
      </ScrollView>
    </View>
  );
}

interface RowProps {
  name: string;
  size: number;
  isChosen: boolean;
  choose(): void;
}

/**
 * One radio line. The name takes the room that is left and is cut after one line, so that the size
 * stays visible at the end.
 */
function Row({ name, size, isChosen, choose }: RowProps): ReactElement {
  const { link, textSecondary } = useModalColors();
  return (
    <Pressable
      role="radio"
      aria-label={name}
      aria-checked={isChosen}
      onPress={choose}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Icon name={isChosen ? 'radiobox-marked' : 'radiobox-blank'} size={20} color={isChosen ? link : textSecondary} />
      <Text numberOfLines={1} style={styles.name}>
        {name}
      </Text>
      <Text style={[styles.size, { color: textSecondary }]}>{beautySize(size)}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  group: { gap: 6 },
  caption: { fontSize: 13, lineHeight: 18 },
  // Half a row shows that there are more.
  list: { maxHeight: 154, borderRadius: 10 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: 44, paddingHorizontal: 12 },
  pressed: { opacity: 0.7 },
  name: { flex: 1, fontSize: 15, lineHeight: 20 },
  size: { fontSize: 14, lineHeight: 20 },
});
