import { memo, type ReactElement, useDeferredValue } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useTheme } from 'react-native-paper';
import { modalStyles } from '../../core/ui/modalStyles';
import { QRScanner } from '../../core/ui/QRScanner';
import { ContactsListBox } from '../contacts/ContactsListBox';
import type { ContactsListBoxProps } from '../contacts/ContactsListBoxProps';
import { ContactSelectFab } from './bars/ContactSelectFab';
import { fieldColors } from './bars/fieldColors';
import { contactListProps } from './contactListProps';
import { HomeKeypad } from './HomeKeypad';
import { showSelectionActions, showSideKeypad } from './homeRules';
import type { ReadyBox } from './ReadyBox';

/** The contacts or the open chat, with what lies over them or beside them. */
export function HomeListArea({ home }: { home: ReadyBox }): ReactElement {
  const { props, state, view } = home;
  if (props.showQRCodeScanner)
    return (
      <QRScanner
        showMarker
        onRead={home.QRCodeRead}
        onCancel={props.cancelQRCodeScanner}
        containerStyle={modalStyles.QRCodeScanner}
      />
    );
  return (
    <View style={styles.area}>
      {showSideKeypad(view) ? (
        <ScrollView style={[styles.keypad, { backgroundColor: fieldColors().ground }]}>
          <HomeKeypad compact home={home} />
        </ScrollView>
      ) : null}
      <View style={styles.list}>
        <PatientList {...contactListProps(home)} />
      </View>
      {showSelectionActions(view) ? (
        <ContactSelectFab
          selectedCount={props.selectedContacts.length}
          contactsFilter={state.contactsFilter}
          // A phone that is held upright has its search field always, and needs no mode for it.
          searchContacts={props.searchContacts || state.targetUri !== ''}
          onCancel={() => props.exitContactSelectMode()}
          onRestore={home.handleBulkRestore}
          onMerge={home.handleBulkMerge}
          onDelete={home.handleContactDelete}
        />
      ) : null}
    </View>
  );
}

/**
 * Typing never waits for the list: it follows as soon as there is time. A chat is at its address at once, and whoever comes
 * back from it finds everybody.
 */
function PatientList(props: ContactsListBoxProps): ReactElement {
  const searched = useDeferredValue(props.targetUri);
  return <List {...props} targetUri={props.selectedContact || !props.targetUri ? props.targetUri : searched} />;
}

/** Drawn again when something has changed for it, or the colours. */
const List = memo(function List(props: ContactsListBoxProps): ReactElement {
  useTheme();
  return <ContactsListBox {...props} />;
});

const styles = StyleSheet.create({
  area: { flex: 1, flexDirection: 'row', minHeight: 0 },
  keypad: { flexGrow: 0, flexShrink: 0 },
  list: { flex: 1, minWidth: 0 },
});
