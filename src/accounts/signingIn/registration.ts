import { nameFromAddress } from '../../contacts/contactAddress';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import type { AppState } from '../../core/state';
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
    connection.addAccount(accountOptions(this, account, password, displayName), (_error, added) => {
      if (added) registerAccount(this, added);
      else this.showRegisterFailure(408);
    });
  },

  _publishedKeyFound(account: Account, serverPublicKey: string | null): void {
    if (account !== this.state.account) return;
    if (serverPublicKey) this._publishedKey = serverPublicKey;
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

/** Empty for a name that the app has made of the address: the server may know a fuller one, and keeps that. */
export const toldName = ({ accountId, displayName }: Pick<AppState, 'accountId' | 'displayName'>): string =>
  displayName === nameFromAddress(accountId) ? '' : displayName;

function accountOptions(root: Nuvra, account: string, password: string, displayName?: string): AccountOptions {
  return {
    account,
    password,
    displayName: displayName || toldName(root.state),
    deviceId: root.deviceId,
    deviceName: root._keyStoreDeviceName(),
    incomingHeaderPrefixes: ['X-'],
  };
}

function registerAccount(root: Nuvra, account: Account): void {
  listenToAccount(root, account);
  root.setState({ account });
  try {
    openAddressBook(root, root.state.connection!.addressbook);
  } catch (error) {
    timestampedLog('[ab] the address book is not connected:', error);
  }
  void root._letPushesCome();
  account.register();
  account.checkIfKeyExists((key) => root._publishedKeyFound(account, key));
}

/** Its listeners go with the account, when it leaves the connection. */
function listenToAccount(root: Nuvra, account: Account): void {
  account.on('registrationStateChanged', root.registrationStateChanged);
  account.on('incomingCall', (call, media) => void root.incomingCallFromWebSocket(call, media));
  account.on('outgoingCall', root.outgoingCall);
  account.on('conferenceCall', root.outgoingConference);
  account.on('missedCall', (event) => void root.missedCall(event));
  account.on('conferenceInvite', root.conferenceInviteFromWebSocket);
  account.on('removedFromConference', root._removedFromLostRoom);
  account.on('incomingMessage', (message) => void root.incomingMessageFromWebSocket(message));
  account.on('outgoingMessage', (message) => void root.outgoingMessage(message));
  account.on('messageStateChanged', root.messageStateChanged);
  account.on('readConversation', root.readConversation);
  account.on('removeConversation', (address, time) => void root.removeConversation(address, time));
  account.on('removeMessage', (message) => void root.removeMessage(message));
  account.on('syncConversations', (page) => void root.syncConversations(page));
}

/** The book stays with the connection while accounts come and go. */
function openAddressBook(root: Nuvra, book: AddressBook): void {
  root._abInstallOriginStamping(book);
  for (const event of [
    'dataLoaded',
    'dataRefused',
    'dataCacheLoaded',
    'dataUpdated',
    'dataDeleted',
    'dataUpdateFailed',
  ] as const)
    book.removeAllListeners(event);
  if (!root.state.addressBookServer) {
    timestampedLog('[ab] server addressbook disabled by server config — contacts stay local');
    root._abMarkImportFinished(root.state.accountId);
    return;
  }
  root._avatarAttach(book);
  book.on('dataLoaded', root._abOnDataLoaded);
  book.on('dataRefused', () => root._abMarkImportFinished());
  book.on('dataCacheLoaded', root._abOnDataCacheLoaded);
  book.on('dataUpdated', root._abOnDataUpdated);
  book.on('dataDeleted', root._abOnDataDeleted);
  book.on('dataUpdateFailed', (event) => void root._abUpdateFailed(event));
}
