import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import type { IconName } from '../../../core/ui/icons';
import { isDeletedMode } from '../homeCategories';

export interface ContactSelectFabProps {
  selectedCount: number;
  contactsFilter: string | null;
  searchContacts: boolean;
  onCancel(): void;
  onRestore(): void;
  onMerge(): void;
  onDelete(): void;
}

/** What can be done with the picked contacts, floating over the list in which they are picked. */
export const ContactSelectFab = (props: ContactSelectFabProps): ReactElement => (
  <View pointerEvents="box-none" style={styles.column}>
    {actionsFor(props).map((action) => (
      <Action key={action.icon} {...action} />
    ))}
  </View>
);

interface ActionProps {
  icon: IconName;
  label: string;
  color: string;
  count?: number;
  onPress(): void;
}

function actionsFor(props: ContactSelectFabProps): ActionProps[] {
  const { contactsFilter, searchContacts, selectedCount: count } = props;
  const actions: [boolean, ActionProps][] = [
    [true, { icon: 'close', label: 'Stop selecting', color: '#757575', onPress: props.onCancel }],
    [
      count > 0 && isDeletedMode(contactsFilter),
      { icon: 'restore', label: 'Restore', color: '#2e7d32', onPress: props.onRestore },
    ],
    [
      count >= 2 && searchContacts,
      { icon: 'merge', label: `Merge ${count} contacts`, color: '#436294', count, onPress: props.onMerge },
    ],
    [count > 0, { icon: 'delete', label: `Delete ${count}`, color: '#c62828', count, onPress: props.onDelete }],
  ];
  return actions.filter(([isOffered]) => isOffered).map(([, action]) => action);
}

const Action = ({ color, count, icon, label, onPress }: ActionProps): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    onPress={onPress}
    style={({ pressed }) => [styles.button, { backgroundColor: color }, pressed && styles.pressed]}
  >
    <Icon name={icon} size={24} color="white" />
    {count ? <Text style={styles.count}>{count}</Text> : null}
  </Pressable>
);

const styles = StyleSheet.create({
  column: { position: 'absolute', right: 16, bottom: 24, gap: 12 },
  button: {
    width: 56,
    height: 56,
    borderRadius: 28,
    alignItems: 'center',
    justifyContent: 'center',
    boxShadow: '0 3px 8px rgba(0,0,0,0.3)',
  },
  pressed: { opacity: 0.8 },
  count: { fontSize: 11, lineHeight: 13, fontWeight: '700', color: 'white' },
});
