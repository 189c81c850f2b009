import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import type { IconName } from '../../core/ui/icons';
import { getModalColors } from '../../core/ui/paperTheme';
import { isContactSearch, type ListQuery } from './contactListRules';

const categories = new Map<string, { icon: IconName; text: string }>([
  ['calls', { icon: 'phone-outline', text: 'No calls yet' }],
  ['messages', { icon: 'message-text-outline', text: 'No messages yet' }],
  ['deleted', { icon: 'delete-outline', text: 'Nobody is deleted' }],
  ['graveyard', { icon: 'delete-outline', text: 'The graveyard is empty' }],
]);
const nobody = { icon: 'account-outline', text: 'Nobody here yet' } as const;
const notFound = { icon: 'account-search-outline', text: 'Nobody found' } as const;

/** Instead of a list without rows. */
export function EmptyList(query: ListQuery): ReactElement {
  const { textSecondary } = getModalColors();
  const { icon, text } = isContactSearch(query) ? notFound : (categories.get(query.contactsFilter ?? '') ?? nobody);
  // Before the contacts are loaded, it would not be true.
  const isKnown = query.allContacts.length > 0;
  return (
    <View style={styles.place}>
      {isKnown ? (
        <>
          <Icon name={icon} size={48} color={textSecondary} />
          <Text role="status" style={[styles.text, { color: textSecondary }]}>
            {text}
          </Text>
        </>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  place: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
  text: { fontSize: 16, lineHeight: 22 },
});
