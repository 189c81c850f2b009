import { operations } from '../core/operations';
import { validateCallerId } from './callerIds';

/** About credit, and about the numbers that others see. */
export const accountDialogs = operations({
  /** The reason chooses the page, and is only heard when the dialog opens. */
  togglePaymentInfoModal(reason?: string): void {
    const opens = !this.state.showPaymentInfoModal;
    this.setState({ showPaymentInfoModal: opens });
    if (opens && (reason === 'donate' || reason === 'credit')) this.setState({ paymentInfoReason: reason });
  },

  _openCreditInfo(): void {
    if (!this.state.showPaymentInfoModal) this.setState({ showPaymentInfoModal: true, paymentInfoReason: 'credit' });
  },

  _openCallerIdForm(): void {
    this.setState({ showSetCallerIdModal: true });
  },

  /** An empty number clears the stored one; what is no telephone number changes nothing. */
  setMyAccountPhoneNumber(typed?: string | null): void {
    const myPhoneNumber = (typed ?? '').trim();
    if (validateCallerId(myPhoneNumber) !== null) return;
    this.setState({ myPhoneNumber });
    void this.setAccountSetting('account.myPhoneNumber', myPhoneNumber);
  },
});
