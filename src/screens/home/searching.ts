import type { Contact } from '../../contacts/contact';
import { parseNuvraCallUrl } from '../../foundation/links';
import { phone } from '../../platform/phone';
import { homeOperations } from './homeOperations';
import { isPicking, isPickingReceivers, isSameContact } from './homeRules';
import { repairedSearchText, shownSearchText } from './homeTargets';

/** The field that finds people, takes addresses and looks through messages, and all that writes into it. */
export const searching = homeOperations({
  /** With a contact, somebody in the list was tapped. */
  handleSearch(typed: string, contact: Contact | null = null): void {
    const { pstnRules, selectedContact } = this.props;
    if (this.props.searchMessages) return this._searchInMessages(typed);
    if (contact && isPicking(this.props)) return this.props.updateSelection(contact.uri);
    this.setState({ chat: false });
    if (contact && isSameContact(contact, selectedContact)) return;
    if (contact || selectedContact) this.props.selectContact(contact);
    this.setState({ targetUri: shownSearchText(repairedSearchText(typed, this.state.targetUri, pstnRules)) });
  },

  _searchInMessages(searchString: string): void {
    this.setState({ searchString });
    if (!searchString) this.props.toggleSearchMessages();
  },

  clearMessageSearch(): void {
    this.setState({ searchString: '' });
  },

  clearMessageCategoryFilter(): void {
    this.setState({ messagesCategoryFilter: null, searchString: '' });
  },

  QRCodeRead({ data }: { data: string }): void {
    this.props.toggleQRCodeScannerFunc();
    this.handleSearch(parseNuvraCallUrl(data) ?? data);
  },

  toggleAbDialpad(): void {
    const showAbDialpad = !this.state.showAbDialpad;
    this.setState({ showAbDialpad }, () => showAbDialpad && phone.keyboard.dismiss());
  },

  handleAbDialpadDigit(digit: string): void {
    this.handleSearch(this.state.targetUri + digit);
  },

  handleAbDialpadBackspace(): void {
    if (this.state.targetUri) this.handleSearch(this.state.targetUri.slice(0, -1));
  },

  /** Who searches may want somebody from the phone book: asked for once, also when it was refused. */
  kickUnifiedSearchAddressBookLoad(): void {
    if (this._unifiedSearchAbLoadKicked || this.props.searchMessages || isPickingReceivers(this.props)) return;
    this._unifiedSearchAbLoadKicked = true;
    this.props.loadPhoneAddressBook().catch((error: Error) => {
      console.log('unified search loadPhoneAddressBook failed', error.message);
    });
  },
});
