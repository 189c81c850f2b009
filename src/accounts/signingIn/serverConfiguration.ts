import type { PstnRules } from '../../foundation/phoneNumbers';

export type { PstnRules };

export interface TestNumber {
  uri: string;
  name: string;
}

export interface ConferenceSettings {
  codec: string | null;
  pstnBridge: string | null;
  sipBridge: string | null;
}

/** The file that a domain publishes about its service. */
export interface ServerConfiguration {
  wsServer: string;
  defaultDomain: string;
  iceServers: RTCIceServer[];
  nuvraDomain?: string;
  configurationUrl?: string;
  publicUrl?: string;
  enrollmentUrl?: string;
  serverSettingsUrl?: string;
  passwordRecoveryUrl?: string;
  deleteAccountUrl?: string;
  traceURL?: string;
  qosServerUrl?: string;
  serverCallHistoryUrl?: string;
  useServerCallHistory?: boolean;
  testNumbers?: TestNumber[];
  addressBookServer?: boolean | number | string;
  temporaryCallLinks?: boolean | number | string;
  defaultConferenceDomain?: string;
  pstn?: { webUrl?: string; rules?: PstnRules; payment_accounts?: Record<string, unknown>[] };
  conference?: Partial<ConferenceSettings>;
  conferenceVideoCodec?: string;
}

/** What the account-settings endpoint says of an account. */
export interface ServerAccountInfo {
  account?: string;
  email?: string;
  owner?: { email?: string };
  allow_delete?: boolean;
  /** Only support wants to know them. */
  groups?: unknown[];
  pstn?: PstnAccount;
  call_history?: { placed: ServerCall[]; received: ServerCall[] };
  delete_request?: DeleteRequest;
  server?: { melquin_node?: string; sip_proxy?: string };
}

/** A call as the server has it on record. */
export interface ServerCall {
  /** The Call-ID, which both sides know too. */
  sessionId: string;
  remoteParty: string;
  displayName: string;
  /** Date and time as clocks in `timezone` show them. */
  startTime: string;
  timezone: string;
  /** Whole seconds; 0 when nobody answered. */
  duration: number;
  media: string[];
  fromTag: string;
  toTag: string;
  proxyIP: string;
}

/** Calls to telephone numbers. */
export interface PstnAccount {
  caller_id: string | null;
  balance: number | null;
  currency: string | null;
  prepaid: boolean;
  enabled: boolean;
  today: unknown;
}

export interface DeleteRequest {
  client_request_id?: string;
  client_timestamp?: string;
  ip?: string;
  sip_account?: string;
  expire_date?: string;
  requester_entity?: Record<string, unknown>;
}
