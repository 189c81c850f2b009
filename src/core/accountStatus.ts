import { validateCallerId } from '../accounts/callerIds';
import { timestampedLog } from '../foundation/log';
import { operations } from './operations';

/** What screens ask of the account beside signing in and out, and the dialogs that they open and close. */
export const accountStatus = operations({
  resetNuvraServerStatus(): void {
    this.setState({ NuvraServerDiscovery: false, NuvraServerDiscoveryResult: '', NuvraServerStatus: '' });
  },

  toggleDevMode(): void {
    void this.setAccountSetting('device.devMode', !this.state.accountSetting['device']?.['devMode']);
  },

  toggleChatSounds(): void {
    const on = !this.state.accountSetting['device']?.['chatSounds'];
    this.postSystemNotification(on ? 'Play chat sounds' : 'No chat sounds');
    void this.setAccountSetting('device.chatSounds', on);
  },

  /** An empty number clears the stored one; what is no telephone number changes nothing. */
  setMyAccountPhoneNumber(typed?: string | null): void {
    const myPhoneNumber = (typed ?? '').trim();
    if (validateCallerId(myPhoneNumber) !== null) return;
    this.setState({ myPhoneNumber });
    void this.setAccountSetting('account.myPhoneNumber', myPhoneNumber);
  },

  /** Whether pictures and videos are made smaller before they are sent. */
  toggleResizeContent(): void {
    this.setState({ resizeContent: !this.state.resizeContent });
  },

  toggleCallMeMaybeModal(): void {
    this.setState({ showCallMeMaybeModal: !this.state.showCallMeMaybeModal });
  },

  /** A call, or somebody's message, may have closed it already. */
  hideCallMeMaybeModal(): void {
    this.setState({ showCallMeMaybeModal: false });
  },

  /** The reason chooses the page, and is only heard when the dialog opens. */
  togglePaymentInfoModal(reason?: string): void {
    const opens = !this.state.showPaymentInfoModal;
    this.setState({ showPaymentInfoModal: opens });
    if (opens && (reason === 'donate' || reason === 'credit')) this.setState({ paymentInfoReason: reason });
  },

  /** At home, what the scanner reads goes into the contact search, so that is open as well. */
  toggleQRCodeScanner(): void {
    timestampedLog('[app] Toggle QR code scanner');
    this.setState({ showQRCodeScanner: !this.state.showQRCodeScanner });
    if (this.currentRoute !== '/login' && !this.state.searchContacts) this.toggleSearchContacts();
  },

  /** Nothing was read: the search that came with the scanner goes with it. */
  cancelQRCodeScanner(): void {
    if (this.state.searchContacts) this.toggleSearchContacts();
    else this.toggleQRCodeScanner();
  },
});
