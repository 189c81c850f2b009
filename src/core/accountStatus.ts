import { operations } from './operations';

/** What screens ask of the account beside signing in and out, and the dialogs that they open and close. */
export const accountStatus = operations({
  resetNuvraServerStatus(): void {
    this.setState({ NuvraServerDiscovery: false, NuvraServerDiscoveryResult: '', NuvraServerStatus: '' });
  },

  _cancelRegistrationRetry(_reason?: string): void {},
  _resetRegistrationRetry(_reason: string): void {},

  /** False while a setting waits to be written to the server. */
  get serverSettingsSynced(): boolean {
    return Object.keys(this.state.accountSetting['pendingServerSettings'] ?? {}).length === 0;
  },

  _stopReconciliationTimer(): void {},
  toggleDevMode(): void {},
  toggleChatSounds(): void {},

  toggleResizeContent(): void {
    this.setState({ resizeContent: !this.state.resizeContent });
  },

  toggleCallMeMaybeModal(): void {
    this.setState({ showCallMeMaybeModal: !this.state.showCallMeMaybeModal });
  },

  togglePaymentInfoModal(_reason?: string): void {},
  toggleQRCodeScanner(): void {},
});
