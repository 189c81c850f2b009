import { type AccountsState, accountsStateOfAccount, firstAccountsState } from '../accounts/state';
import { type AddressBookState, addressBookStateOfAccount } from '../addressbook/state';
import { type CallsState, callsStateOfAccount, firstCallsState } from '../calls/state';
import { type ConferenceState, conferenceStateOfAccount } from '../conference/state';
import { type ContactsState, contactsStateOfAccount, firstContactsState } from '../contacts/state';
import { type DiagnosticsState, diagnosticsStateOfAccount } from '../diagnostics/state';
import { type ExportState, exportStateOfAccount } from '../export/state';
import type { AccountSettings } from '../foundation/accountSettings';
import { type KeysState, keysStateOfAccount } from '../keys/state';
import { type LocationState, locationStateOfAccount } from '../location/state';
import { type MessagingState, messagingStateOfAccount } from '../messaging/state';
import { type QualityState, qualityStateOfAccount } from '../quality/state';
import { type SyncState, syncStateOfAccount } from '../sync/state';
import { firstTransferState, type TransferState, transferStateOfAccount } from '../transfer/state';
import { firstScreenState, type ScreenState, screenStateOfAccount } from './screenState';

/** The whole application state. Each folder describes its own part of it, the phone's half and the account's apart. */
export interface AppState
  extends ScreenState,
    AccountsState,
    AddressBookState,
    KeysState,
    CallsState,
    ConferenceState,
    ContactsState,
    DiagnosticsState,
    ExportState,
    MessagingState,
    QualityState,
    SyncState,
    TransferState,
    LocationState {}

/** What begins anew with each account. */
export const stateOfAccount = () => ({
  ...screenStateOfAccount(),
  ...accountsStateOfAccount(),
  ...addressBookStateOfAccount(),
  ...keysStateOfAccount(),
  ...callsStateOfAccount(),
  ...conferenceStateOfAccount(),
  ...contactsStateOfAccount(),
  ...diagnosticsStateOfAccount(),
  ...exportStateOfAccount(),
  ...messagingStateOfAccount(),
  ...qualityStateOfAccount(),
  ...syncStateOfAccount(),
  ...transferStateOfAccount(),
  ...locationStateOfAccount(),
});

export const firstState = (accountSetting: AccountSettings, dark: boolean): AppState => ({
  ...stateOfAccount(),
  ...firstScreenState(dark),
  ...firstAccountsState(accountSetting),
  ...firstCallsState(),
  ...firstContactsState(),
  ...firstTransferState(),
});
