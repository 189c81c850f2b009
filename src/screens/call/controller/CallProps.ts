import type { Contact } from '../../../contacts/contact';
import type { PhoneBookEntry } from '../../../contacts/state';
import type { PstnRules } from '../../../foundation/phoneNumbers';
import type { AccountKeys } from '../../../keys/state';
import type { Account, Call as RtcCall, Connection, Header, RegistrationState } from '../../../nuvrartc/types';
import type { CallSurroundings } from '../CallScreenProps';

/** How the two sides agree on keys that nobody in between has. */
export interface KeyAgreement {
  shouldAdvertiseZrtpCapability(): boolean;
  peerSupportsZrtpFromHeaders(headers: readonly Header[]): { version: number; suites: string[] } | null;
  startZrtpForCall(call: RtcCall, account: Account, contact: Contact, keys: AccountKeys): void;
}

/** How large the camera's picture should be; null where the user has no wish. */
export interface VideoEncoderTarget {
  width: number | null;
  height: number | null;
  frameRate: number | null;
}

export interface CallProps extends CallSurroundings, KeyAgreement {
  /** The call that the screen is about, or null until the account has placed it. */
  call: RtcCall | null;
  /** Its id, also before it is placed. */
  callUUID: string | null;
  /** Whom the user has dialled. */
  targetUri: string;
  /** Who calls, as long as their call is only announced. */
  callerName: string | null;
  account: Account | null;
  connection: Connection | null;
  registrationState: RegistrationState | null;
  localMedia: MediaStream | null;
  iceServers: RTCIceServer[];
  pstnRules: PstnRules;
  userAgent: string;
  deviceId: string;
  ABContacts: readonly PhoneBookEntry[];
  myKeys: AccountKeys | null;
  /** A lost call is placed again. */
  reconnectingCall: boolean;
  /** The call starts without giving the user time to think. */
  skipCountdown: boolean;
  terminatedReason: string | null;
  outgoingMediaIsVideo: boolean;
  hangupCall(callUUID: string | null, reason: string): void;
  getVideoEncoderTarget(): VideoEncoderTarget;
  reapplyVideoEncoderParams(call: RtcCall): void;
}
