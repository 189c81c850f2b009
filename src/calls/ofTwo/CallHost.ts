import type { PstnRules } from '../../foundation/phoneNumbers';
import type { Account, Call, Connection, RegistrationState } from '../../nuvrartc/types';
import type { HangupReason } from '../hangupReasons';

/** How large the camera's picture should be; null where the user has no wish. */
export interface VideoEncoderTarget {
  width: number | null;
  height: number | null;
  frameRate: number | null;
}

/** What a call between two people has the app do. */
export interface CallHost {
  readonly state: {
    account: Account | null;
    connection: Connection | null;
    registrationState: RegistrationState | null;
    localMedia: MediaStream | null;
    iceServers: RTCIceServer[];
  };
  readonly deviceId: string;
  readonly currentRoute: string | null;
  /** Of the call that the user wants, also before it is placed. */
  _idOnScreen(): string | null;
  _isCallMuted(callUUID: string): boolean;
  getEffectivePstnRules(): PstnRules;
  /** The root ends the call wherever it is, and decides where the user goes. */
  hangupCall(callUUID: string, reason: HangupReason): void;
  /** Whatever the user reads, the call lies on top. */
  goBackToCall(): void;
  /** Whether the other side is told that both can agree on keys that nobody in between has. */
  shouldAdvertiseZrtpCapability(address: string, call: Call | null): boolean;
  getVideoEncoderTarget(): VideoEncoderTarget;
  reapplyVideoEncoderParams(call: Call): void;
}
