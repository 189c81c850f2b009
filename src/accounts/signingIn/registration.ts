import { operations } from '../../core/operations';
import { timestampedLog } from '../../foundation/log';
import { objectSerial } from '../../foundation/objectSerial';
import { withNews } from '../../keys/state';
import type { Account, AccountOptions, AddressBook, RegistrationState } from '../../nuvrartc/types';

/** Puts one account on the connection and registers it there. */
export const registration = operations({
  processRegistration(account: string, password: string, displayName?: string): void {
    if (!account || this.signOut) return;
    if (!password) {
      this.showRegisterFailure('Missing password, please sign in again');
      this.setState({ registrationState: null, registrationKeepalive: false });
      return;
    }
    const { connection } = this.state;
    if (!connection) return;
    this._resetRegistrationRetry('processRegistration');
    this._stopRegistrationWatch();
    this._dropAccount();
    if (this.state.accountVerified) this._watchRegistration();
    connection.addAccount(this._accountOptions(account, password, displayName), (_error, added) => {
      if (added) this._registerAccount(added);
      else this.showRegisterFailure(408);
    });
  },

  _accountOptions(account: string, password: string, displayName?: string): AccountOptions {
    return {
      account,
      password,
      displayName: displayName || this.state.displayName,
      deviceId: this.deviceId,
      deviceName: this._keyStoreDeviceName(),
      incomingHeaderPrefixes: ['X-'],
    };
  },

  _registerAccount(account: Account): void {
    this._listenToAccount(account);
    this.setState({ account });
    try {
      this._openAddressBook(this.state.connection!.addressbook);
    } catch (error) {
      timestampedLog('[ab] the address book is not connected:', error);
    }
    this._sendPushToken();
    account.register();
    account.checkIfKeyExists((key) => this._publishedKeyFound(account, key));
  },

  /** Its listeners go with the account, when it leaves the connection. */
  _listenToAccount(account: Account): void {
    account.on('registrationStateChanged', this.registrationStateChanged);
    account.on('incomingCall', (call, media) => void this.incomingCallFromWebSocket(call, media));
    account.on('outgoingCall', this.outgoingCall);
    account.on('conferenceCall', this.outgoingConference);
    account.on('missedCall', (event) => void this.missedCall(event));
    account.on('conferenceInvite', this.conferenceInviteFromWebSocket);
    account.on('removedFromConference', this._removedFromLostRoom);
    account.on('incomingMessage', (message) => void this.incomingMessageFromWebSocket(message));
    account.on('outgoingMessage', (message) => void this.outgoingMessage(message));
    account.on('messageStateChanged', this.messageStateChanged);
    account.on('readConversation', this.readConversation);
    account.on('removeConversation', (address, time) => void this.removeConversation(address, time));
    account.on('removeMessage', (message) => void this.removeMessage(message));
    account.on('syncConversations', (page) => void this.syncConversations(page));
  },

  /** The book stays with the connection while accounts come and go. */
  _openAddressBook(book: AddressBook): void {
    this._abInstallOriginStamping(book);
    for (const event of ['dataLoaded', 'dataCacheLoaded', 'dataUpdated', 'dataDeleted', 'dataUpdateFailed'] as const)
      book.removeAllListeners(event);
    if (!this.state.addressBookServer) {
      timestampedLog('[ab] server addressbook disabled by server config — contacts stay local');
      this._abMarkImportFinished(this.state.accountId);
      return;
    }
    this._avatarAttach(book);
    book.on('dataLoaded', this._abOnDataLoaded);
    book.on('dataCacheLoaded', this._abOnDataCacheLoaded);
    book.on('dataUpdated', this._abOnDataUpdated);
    book.on('dataDeleted', this._abOnDataDeleted);
    book.on('dataUpdateFailed', (event) => void this._abUpdateFailed(event));
  },

  _publishedKeyFound(account: Account, serverPublicKey: string | null): void {
    if (account !== this.state.account) return;
    const news = { existsOnServer: serverPublicKey !== null, serverPublicKey };
    this.setState(({ keyStatus }) => ({ keyStatus: withNews(keyStatus, news) }));
  },

  _dropAccount(): void {
    const { account, connection } = this.state;
    if (!account) return;
    connection?.removeAccount(account, (error) => {
      if (error) timestampedLog('[account] Failed to remove account:', error);
      else timestampedLog('[account] Account removed');
    });
    this.setState({ account: null, registrationState: null, registrationKeepalive: false });
  },

  registrationStateChanged(
    old: RegistrationState | null,
    state: RegistrationState,
    { reason = '' }: { reason?: string },
  ): void {
    if (this.unmounted) return;
    if (old)
      timestampedLog(
        '[account] [register] state changed:',
        old,
        '->',
        state,
        'on [wss]',
        objectSerial(this.state.connection),
      );
    if (state === 'failed') this._registrationRefused(reason);
    else if (state === 'registered') this._registered();
    else this.setState({ status: null, registrationState: state });
  },
});
