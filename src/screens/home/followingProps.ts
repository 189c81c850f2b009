import { planFilterHistory } from './filterHistoryPlan';
import { contactFacts, isDeletedMode } from './homeCategories';
import { homeOperations } from './homeOperations';
import {
  chatDisabledForUri,
  isPickingReceivers,
  isSameContact,
  showButtonsBar,
  showCallButtons,
  showLocationShareButton,
} from './homeRules';
import type { PlanStep } from './planSteps';
import { planPropsReconcile } from './propsReconcilePlan';
import type { ReadyBoxProps } from './ReadyBoxProps';

/** What the screen keeps for itself follows what it is given, and the filters that the user taps. */
export const followingProps = homeOperations({
  _reconcileProps(before: ReadyBoxProps): void {
    const { allContacts, gotoDeletedSignal, graveyardCount, historyFilter, inviteContacts, selectedContact } =
      this.props;
    const { contactsFilter } = this.state;
    const { categories, hasDeleted } = contactFacts(allContacts);
    const steps = planPropsReconcile({
      hasPrevSelectedContact: before.selectedContact !== null,
      hasNextSelectedContact: selectedContact !== null,
      selectedContactChanged: !isSameContact(before.selectedContact, selectedContact),
      prevSelectedContactUri: before.selectedContact?.uri ?? null,
      prevInviteContacts: before.inviteContacts,
      nextInviteContacts: inviteContacts,
      prevPinned: before.pinned,
      prevHistoryFilter: before.historyFilter,
      nextHistoryFilter: historyFilter,
      prevGotoDeletedSignal: before.gotoDeletedSignal,
      nextGotoDeletedSignal: gotoDeletedSignal,
      stateSearchContacts: before.searchContacts,
      nextSearchContacts: this.props.searchContacts,
      nextSearchString: null,
      nextMissedCallsLen: this.props.missedCalls.length,
      nextBlockedUrisLen: this.props.blockedUris.length,
      nextFavoriteUrisLen: this.props.favoriteUris.length,
      nextHasDeletedContacts: hasDeleted,
      nextGraveyardCount: graveyardCount,
      nextStateFilterTagPresent: contactsFilter !== null && categories.has(contactsFilter),
      stateContactsFilter: contactsFilter,
      nextChatEnabled: selectedContact !== null && !chatDisabledForUri(selectedContact.uri),
      navItemsLength: 0, // the tabs begin at the first one by themselves when they come back from a chat
      // A chat that opens closes the search, whatever has opened it.
      pickedContactWhileSearching: selectedContact !== null,
    });
    this._perform(steps);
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

  /** An item of one of the filter bars. */
  filterHistory(key: string | null): void {
    const { allContacts, graveyardCount, pinned, selectedContact } = this.props;
    const steps = planFilterHistory(key, {
      ...this.state,
      hasSelectedContact: selectedContact !== null,
      pinned,
      hasDeletedContacts: contactFacts(allContacts).hasDeleted,
      hasGraveyardContacts: graveyardCount > 0,
    });
    this._perform(steps);
  },

  _perform(steps: PlanStep[]): void {
    for (const step of steps) this._performStep(step);
  },

  _performStep(step: PlanStep): void {
    switch (step.op) {
      case 'setState': {
        const { gettingSharedAsset: _ofTheChat, playRecording: _ofTheRecorder, ...patch } = step.patch;
        return this.setState((state) => ({ ...state, ...patch }));
      }
      case 'handleSearch':
        this.handleSearch(step.arg);
        // Where messages are searched, that has only ended the search.
        return this.props.searchMessages ? this.props.selectContact(null) : undefined;
      case 'filterHistory':
        return this.filterHistory(step.arg);
      case 'filterHistoryFunc':
        return this.props.filterHistoryFunc(step.arg);
      case 'selectContact':
        return this.props.selectContact(step.arg);
      case 'togglePinned': {
        // With an address it ends the view of a contact that was left, which may have ended by itself.
        const isOver = step.uri !== undefined && !this.props.pinned;
        return isOver ? undefined : this.props.togglePinned();
      }
      case 'resetContact':
        return this.resetContact();
      case 'loadGraveyardContacts':
        return void this.props.loadGraveyardContacts();
      case 'consumePickFlag': // who was picked is the open chat's contact
      case 'scrollMainNavToStart':
        return;
    }
  },

  /** The phone's back button leaves the folders of deleted people; elsewhere it ends the picking. */
  backPressed(): boolean {
    const { contactSelectMode, exitContactSelectMode, selectedContact } = this.props;
    const isInFolder = isDeletedMode(this.state.contactsFilter);
    if (selectedContact || !(isInFolder || contactSelectMode)) return false;
    if (isInFolder) this.filterHistory('all');
    else void exitContactSelectMode();
    return true;
  },
});
