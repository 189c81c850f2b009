import type { AccountSettings } from '../foundation/accountSettings';
import type { Account, Connection, RegistrationState } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import type { StoredLogin } from './signingIn/credentials';
import type { ConferenceSettings, PstnRules, ServerAccountInfo, TestNumber } from './signingIn/serverConfiguration';

export type ServerDiscoveryResult =
  'noDNSrecord' | 'noJson' | 'noWsServer' | 'ready' | 'error' | 'closed' | 'disconnected' | '' | null;

/** Who is signed in, and how far they are in. */
interface AccountsStateOfAccount {
  account: Account | null;
  accountId: string;
  password: string;
  displayName: string;
  email: string;
  organization: string;
  myPhoneNumber: string;
  accountVerified: boolean;
  accountInfo: ServerAccountInfo | null;
  accountInfoError: string | null;
  registrationState: RegistrationState | null;
  registrationKeepalive: boolean;
  registerErrorCode: string | null;
  /** On another device: the server refuses the one that this phone knows. */
  passwordChanged: boolean;
  enrollment: boolean;
  showSetCallerIdModal: boolean;
  /** A server is looked for. */
  NuvraServerDiscovery: boolean;
}

/** The server that the account talks to, and who is signed in there. */
export interface AccountsState extends AccountsStateOfAccount {
  configurationUrl: string;
  configurationJson: string | null;
  wsUrl: string;
  testConnectionUrl: string | null;
  defaultDomain: string;
  nuvraDomain: string;
  publicUrl: string;
  defaultConferenceDomain: string;
  pstnAccessUrl: string | null;
  pstnPaymentAccounts: Record<string, unknown>[];
  conferenceSettings: ConferenceSettings;
  enrollmentUrl: string | null;
  iceServers: RTCIceServer[];
  serverSettingsUrl: string;
  traceURL: string;
  qosServerUrl: string;
  callHistoryUrl: string | null;
  fileTransferUrl: string;
  fileSharingUrl: string;
  testNumbers: TestNumber[];
  pstnRules: PstnRules;
  passwordRecoveryUrl: string | null;
  deleteAccountUrl: string | null;
  addressBookServer: boolean;
  temporaryCallLinks: boolean;
  serverIsValid: boolean;
  NuvraServerDiscoveryResult: ServerDiscoveryResult;
  NuvraServerStatus: string;
  /** Looks whether the server of another domain answers. */
  testConnection: Connection | null;
  connectivity: 'wifi' | 'mobile' | null;

  /** It outlives the accounts. */
  connection: Connection | null;
  /** Of the account that was signed in last: the sign-in screen keeps its looks. */
  accountSetting: AccountSettings;
  /** By address: the server of every account that was used on this phone. */
  accounts: Record<string, string>;
  /** By server: who was signed in there last. */
  serversAccounts: Record<string, StoredLogin>;
  accountPasswords: Record<string, string>;
}

export const accountsStateOfAccount = (): AccountsStateOfAccount => ({
  account: null,
  accountId: '',
  password: '',
  displayName: '',
  email: '',
  organization: '',
  myPhoneNumber: '',
  accountVerified: false,
  accountInfo: null,
  accountInfoError: null,
  registrationState: null,
  registrationKeepalive: false,
  registerErrorCode: null,
  passwordChanged: false,
  enrollment: false,
  showSetCallerIdModal: false,
  NuvraServerDiscovery: false,
});

export const firstAccountsState = (
  accountSetting: AccountSettings,
): Omit<AccountsState, keyof AccountsStateOfAccount> => {
  const { configurationServer, conferenceDomain, defaultDomain, gateway, serviceSite, publicUrl, ...deployment } =
    phone.deployment;
  const gatewayOverHttp = gateway.replace(/^ws/, 'http');
  return {
    configurationUrl: `${configurationServer}/Nuvra/Mobile/config.json`,
    configurationJson: null,
    wsUrl: `${gateway}/webrtcgateway/ws`,
    testConnectionUrl: null,
    defaultDomain,
    nuvraDomain: defaultDomain,
    publicUrl,
    defaultConferenceDomain: conferenceDomain,
    pstnAccessUrl: `${serviceSite}/help`,
    pstnPaymentAccounts: [],
    conferenceSettings: { codec: null, pstnBridge: null, sipBridge: null },
    enrollmentUrl: `${serviceSite}/enrollment-nuvra-mobile.phtml`,
    iceServers: [{ urls: deployment.stunServer }],
    serverSettingsUrl: `${serviceSite}/sip_settings.phtml`,
    traceURL: '',
    qosServerUrl: '',
    callHistoryUrl: null,
    fileTransferUrl: `${gatewayOverHttp}/webrtcgateway/filetransfer`,
    fileSharingUrl: `${gatewayOverHttp}/webrtcgateway/filesharing`,
    testNumbers: [],
    pstnRules: { replacePlus: '00' },
    passwordRecoveryUrl: `${serviceSite}/sip_login_reminder.phtml`,
    deleteAccountUrl: deployment.deleteAccountUrl,
    addressBookServer: false,
    temporaryCallLinks: false,
    serverIsValid: true,
    NuvraServerDiscoveryResult: null,
    NuvraServerStatus: '',
    testConnection: null,
    connectivity: null,

    connection: null,
    accountSetting,
    accounts: {},
    serversAccounts: {},
    accountPasswords: {},
  };
};
