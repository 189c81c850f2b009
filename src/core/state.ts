import { type AccountsState, firstAccountsState } from '../accounts/state';
import { type CallsState, callsStateOfAccount, firstCallsState } from '../calls/state';
import { type ConferenceState, firstConferenceState } from '../conference/state';
import { type ContactsState, firstContactsState } from '../contacts/state';
import type { AccountSettings } from '../foundation/accountSettings';
import { firstKeysState, type KeysState } from '../keys/state';
import { firstLocationState, type LocationState } from '../location/state';
import { firstSyncState, type SyncState } from '../sync/state';
import { firstTransferState, type TransferState } from '../transfer/state';
import { firstLaterState, type LaterState } from './laterState';
import { firstScreenState, type ScreenState } from './screenState';

/** The whole application state. Each folder describes its own part of it. */
export interface AppState
  extends ScreenState,
    AccountsState,
    KeysState,
    CallsState,
    ConferenceState,
    ContactsState,
    SyncState,
    TransferState,
    LocationState,
    LaterState {}

export const firstState = (accountSetting: AccountSettings, dark: boolean): AppState => ({
  ...firstScreenState(dark),
  ...firstAccountsState(accountSetting),
  ...firstKeysState(),
  ...firstCallsState(),
  ...callsStateOfAccount(),
  ...firstConferenceState(),
  ...firstContactsState(),
  ...firstSyncState(),
  ...firstTransferState(),
  ...firstLocationState(),
  ...firstLaterState(),
});
