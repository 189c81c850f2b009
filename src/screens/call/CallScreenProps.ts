import type { HangupReason } from '../../calls/hangupReasons';
import type { Call } from '../../nuvrartc/types';
import type { CallSurroundings } from './route';

/** What the controller knows of its call, and what a screen may have it do. */
export interface ControlledCall {
  call: Call | null;
  remoteUri: string;
  remoteDisplayName: string | null;
  photo: string | null;
  remoteUserAgent: string | null;
  localMedia: MediaStream | null;
  reconnectingCall: boolean;
  terminatedReason: string | null;
  /** The user may still start the call, or think better of it. */
  awaitingUserCallStart: boolean;
  confirmStartCall(): void;
  hangupCall(reason: HangupReason): void;

  /** The user insists on keys that only the two phones have, there are none, and nobody has decided yet whether to go on. */
  lacksKeys: boolean;
  goOnWithoutKeys(): void;

  callHasVideo: boolean;
  startVideo(): void;
  /** From the picture to the sound alone, and back. */
  switchCallView(): void;
}

export type CallScreenProps = CallSurroundings & ControlledCall;
