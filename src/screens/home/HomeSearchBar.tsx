import type { ReactElement } from 'react';
import { SearchBar } from './bars/SearchBar';
import { HomeKeypad } from './HomeKeypad';
import { isPickingReceivers, showSideKeypad } from './homeRules';
import type { ReadyBox } from './ReadyBox';

/** The search field of the home screen, as its modes need it. */
export function HomeSearchBar({ home }: { home: ReadyBox }): ReactElement {
  const { props, view } = home;
  const { inviteContacts, searchMessages, shareToContacts } = view;
  const isForReceivers = isPickingReceivers(view);
  // Whoever shares something picks people, and dials nobody.
  const hasKeypad = !searchMessages && !shareToContacts && !(inviteContacts && view.keyboardVisible);
  const showAbDialpad = hasKeypad && view.showAbDialpad;
  return (
    <SearchBar
      defaultValue={searchMessages ? view.searchString : view.targetUri}
      onChange={home.handleSearch}
      onSelect={home.handleTargetSelect}
      shareToContacts={shareToContacts}
      inviteContacts={inviteContacts}
      searchMessages={searchMessages}
      onCloseSearch={view.isFolded && view.searchContacts && !isForReceivers ? props.toggleSearchContacts : undefined}
      showDialpad={hasKeypad && !view.showQRCodeScanner}
      isDialpadActive={showAbDialpad}
      onDialpadPress={home.toggleAbDialpad}
      onBackspace={home.handleAbDialpadBackspace}
      {...(isForReceivers
        ? { inviteEnabled: view.selectedContacts.length > 0, onInvitePress: () => void props.invitePickedContacts() }
        : {
            showQr: !searchMessages,
            onQrPress: view.showQRCodeScanner ? props.cancelQRCodeScanner : props.toggleQRCodeScannerFunc,
            onSearchFocus: home.kickUnifiedSearchAddressBookLoad,
          })}
    >
      {showAbDialpad && !showSideKeypad(view) ? <HomeKeypad home={home} /> : null}
    </SearchBar>
  );
}
