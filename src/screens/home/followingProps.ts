import type { MessageCategory } from '../chat/ChatBoxProps';
import { contactFacts, isDeletedMode, isEmptied } from './homeCategories';
import { homeOperations } from './homeOperations';
import {
  chatDisabledForUri,
  isPickingReceivers,
  isSameContact,
  showButtonsBar,
  showCallButtons,
  showLocationShareButton,
} from './homeRules';
import type { ReadyBoxProps } from './route';

/** What the screen keeps for itself follows what it is given, and the filters that the user taps. */
export const followingProps = homeOperations({
  _reconcileProps(before: ReadyBoxProps): void {
    const { gotoDeletedSignal, historyFilter, inviteContacts, searchContacts, selectedContact } = this.props;
    if (gotoDeletedSignal !== before.gotoDeletedSignal) this.setState({ contactsFilter: null, chat: false });
    if (before.selectedContact && !selectedContact) this.setState({ targetUri: '', chat: false });
    if (inviteContacts && !before.inviteContacts) {
      this._clearSearch();
      this.setState({ chat: false });
    }
    if (!isSameContact(before.selectedContact, selectedContact)) this._contactChanged(before);
    if (before.historyFilter && !historyFilter) this.filterHistory(null);
    this._leaveEmptyCategory();
    if (!before.searchContacts || searchContacts) return;
    this.setState({ showAbDialpad: false });
    if (selectedContact) return; // a chat that opens closes the search, whatever has opened it
    this.setState({ targetUri: '', searchString: '' });
    this.props.selectContact(null);
  },

  _contactChanged(before: ReadyBoxProps): void {
    const { pinned, selectedContact, togglePinned } = this.props;
    if (selectedContact) this.setState({ chat: !chatDisabledForUri(selectedContact.uri) });
    this.resetContact();
    this.setState({ messagesCategoryFilter: null });
    if (before.selectedContact && before.pinned && pinned) togglePinned();
  },

  /** The last one of a category has left it. */
  _leaveEmptyCategory(): void {
    const { contactsFilter } = this.state;
    if (!contactsFilter || !isEmptied(contactsFilter, this.props)) return;
    if (contactsFilter === 'deleted' && this.props.graveyardCount > 0) this._showBuried();
    else this.setState({ contactsFilter: null });
  },

  _showBuried(): void {
    void this.props.loadGraveyardContacts();
    this.setState({ contactsFilter: 'graveyard' });
  },

  /** Where messages are searched, that ends the search, and the chat closes too. */
  _clearSearch(): void {
    this.handleSearch('');
    if (this.props.searchMessages) this.props.selectContact(null);
  },

  _followContactAndModes(before: ReadyBoxProps): void {
    const { filterHistoryFunc, keyboardVisible, searchContacts, searchMessages, selectedContact } = this.props;
    // What was asked about picked contacts must not stand over a chat.
    if (selectedContact && selectedContact.uri !== before.selectedContact?.uri)
      this.setState({ targetUri: selectedContact.uri, confirmDialog: null });
    // Whoever is to receive something may be anybody.
    if (isPickingReceivers(this.props) && !isPickingReceivers(before))
      this.setState({ contactsFilter: null, historyPeriodFilter: null, targetUri: '' });
    // Another device has deleted the contact, for instance.
    if (searchMessages && !selectedContact) this.props.toggleSearchMessages();
    if (before.searchMessages && !searchMessages) this._showWholeConversation();
    if (!before.keyboardVisible && keyboardVisible && this.state.showAbDialpad) this.setState({ showAbDialpad: false });
    if (before.searchContacts || !searchContacts) return;
    this.setState({ messagesCategoryFilter: null, historyPeriodFilter: null });
    filterHistoryFunc(null);
  },

  /** What has narrowed it went away with the search, and couldn't be taken back any more. */
  _showWholeConversation(): void {
    this.clearMessageCategoryFilter();
    if (this.props.pinned) this.props.togglePinned();
  },

  /** What the home screen offers, the bar above it doesn't offer again. */
  _reportSessionButtons(): void {
    const { view } = this;
    const isBarShown = showButtonsBar(view) && !view.isFolded;
    const callButtons = isBarShown && showCallButtons(view);
    const locationShare = isBarShown && showLocationShareButton(view);
    const last = this._reportedSessionButtons;
    if (last?.callButtons === callButtons && last.locationShare === locationShare) return;
    this._reportedSessionButtons = { callButtons, locationShare };
    this.props.onSessionButtonsChange(this._reportedSessionButtons);
  },

  /** An item of one of the filter bars. A second tap takes the first one back. */
  filterHistory(tapped: string | null): void {
    if (this.props.selectedContact) this._filterMessages(tapped as MessageCategory | 'pinned' | null);
    else this._filterContacts(tapped === 'all' ? null : tapped);
  },

  _filterMessages(tapped: MessageCategory | 'pinned' | null): void {
    const { pinned, togglePinned } = this.props;
    if (tapped === 'pinned' || (!tapped && pinned)) togglePinned();
    if (tapped === 'pinned') return;
    const isOn = tapped === this.state.messagesCategoryFilter;
    this.setState({ messagesCategoryFilter: isOn ? null : tapped });
  },

  _filterContacts(tapped: string | null): void {
    const { contactsFilter, historyPeriodFilter } = this.state;
    const { allContacts, filterHistoryFunc, graveyardCount } = this.props;
    const isOn = tapped === contactsFilter || tapped === historyPeriodFilter;
    // Else the next press of the back button would go into ending a filter that is off already.
    filterHistoryFunc(isOn ? null : tapped);
    if (!tapped) this.setState({ historyPeriodFilter: null, contactsFilter: null });
    else if (tapped === 'recent') this.setState({ historyPeriodFilter: isOn ? null : 'recent' });
    else if (tapped === contactsFilter) this.setState({ contactsFilter: null });
    else if (tapped === 'graveyard') this._showBuried();
    else if (tapped === 'deleted' && !contactFacts(allContacts).hasDeleted && graveyardCount > 0) this._showBuried();
    else this.setState({ contactsFilter: tapped });
    this._clearSearch();
  },

  /** The phone's back button leaves the folders of deleted people; elsewhere it ends the picking. */
  backPressed(): boolean {
    const { contactSelectMode, exitContactSelectMode, finishInvite, inviteContacts, selectedContact } = this.props;
    if (inviteContacts) {
      finishInvite();
      return true;
    }
    const isInFolder = isDeletedMode(this.state.contactsFilter);
    if (selectedContact || !(isInFolder || contactSelectMode)) return false;
    if (isInFolder) this.filterHistory('all');
    else void exitContactSelectMode();
    return true;
  },
});
