import type { PhoneBookEntry } from '../../../contacts/state';
import type { PstnRules } from '../../../foundation/phoneNumbers';
import type { Account, Call as RtcCall, Connection, RegistrationState } from '../../../nuvrartc/types';
import type { CallSurroundings } from '../CallScreenProps';

/** How large the camera's picture should be; null where the user has no wish. */
export interface VideoEncoderTarget {
  width: number | null;
  height: number | null;
  frameRate: number | null;
}

export interface CallProps extends CallSurroundings {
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
  /** A lost call is placed again. */
  reconnectingCall: boolean;
  /** The call starts without giving the user time to think. */
  skipCountdown: boolean;
  terminatedReason: string | null;
  outgoingMediaIsVideo: boolean;
  hangupCall(callUUID: string | null, reason: string): void;
  /** Whether the other side is told that both can agree on keys that nobody in between has. */
  shouldAdvertiseZrtpCapability(address: string, call: RtcCall | null): boolean;
  getVideoEncoderTarget(): VideoEncoderTarget;
  reapplyVideoEncoderParams(call: RtcCall): void;
}
