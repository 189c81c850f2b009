import { Belongings, endedBelongings } from '../foundation/belongings';
import { Turns } from '../foundation/turns';
import type { ConfigurationFile } from './signingIn/configurationFile';

export const accountsFields = () => ({
  /** Where the connection leads. */
  _connectedUrl: '',
  /** Counts the readings of the stored accounts: only the latest one is right. */
  _accountLoads: 0,
  /** For changes of the stored accounts, and for their settings: a sign-out must not be overtaken by the sign-in before. */
  _accountTurns: new Turns(),
  /** Runs while another account takes the signed-in one's place, without the sign-in screen between them. */
  _switchInProgressTimer: null as number | null,
  _exitReportFlushed: false,
  /** By domain. */
  configurations: {} as Record<string, ConfigurationFile>,
  /** Counts the servers chosen: what comes late for an earlier one is dropped. */
  _serverChoices: 0,
  /** The same for domains that were looked at, chosen or not. */
  _serverLooks: 0,
  /** Whose settings the state holds; null when they could not be read. */
  _accountSettingId: null as string | null,
  _watchesNetwork: false,
  /** Null before the first network event. */
  _wasConnected: null as boolean | null,
  _netReachable: false,
});

export const accountsOfAccount = () => ({
  /** The user has confirmed that the account is deleted from this phone: it can't leave in another way any more. */
  _leavesForGood: false,
  /** The last account has left, and nobody signs in by themselves until the user has signed somebody in. */
  signOut: false,
  /**
   * Owns all that runs for the account, and ends it when the account leaves. Whoever has waited for something asks this
   * one whether it still lasts. While nobody is signed in there is none that does.
   */
  _session: endedBelongings(),
  /** The latest try to get in. A wrong password needs another one. */
  _signInTry: new Belongings(),
  /** Whose row has been asked for. */
  _accountFollowed: '',
  /** An explicit sign-in is wanted, also for an account that was never verified. */
  signIn: false,
  /** A verified account must be registered by then. */
  registrationFailureTimer: null as (() => void) | null,
  /** Without a network nobody could tell where an account of another domain lives. */
  _lookElsewhereAgain: null as (() => void) | null,
  _cancelNotificationsPrompt: null as (() => void) | null,
  registrationRetryCount: 0,
  registrationRetryTimer: null as (() => void) | null,
  _serverSettingTurns: new Turns(),
  /** Stops trying to write settings that the server has not taken. */
  _reconciliationTimer: null as (() => void) | null,
  /** How many pieces of work hold do-not-disturb on, for which account, and whether the user had it on before. */
  _dndTransferCount: 0,
  _dndAccount: '',
  _dndWasOn: false,
  _configRetryInFlight: false,
  _accountInfoInFlight: false,
  /** Something has changed on the server since the question was asked. */
  _accountInfoOutdated: false,
  /** Since the last sign-in. */
  _accountInfoFetchedThisSession: false,
  /** Asked for while the app ran because of a push: due when that ends. */
  _accountInfoPostponed: false,
  _cancelAccountInfoRetry: null as (() => void) | null,
});
