import type { CallAudioRoute } from './callAudio';
import type { Subscription } from './subscription';

export type CallHandleKind = 'number' | 'email' | 'generic';

export const callEndReasons = { failed: 1, remoteEnded: 2, unanswered: 3, missed: 4 } as const;
export type CallEndReason = (typeof callEndReasons)[keyof typeof callEndReasons];

/** What the user does on the phone's own call screen, and what the phone asks. */
export interface CallScreenEvents {
  answer: { callUUID: string };
  /** Also follows the app's own `endCall`, on a later turn. */
  end: { callUUID: string };
  muted: { callUUID: string; muted: boolean };
  digits: { callUUID: string; digits: string };
  /** Somebody dialled outside the app. The app's own `startCall` may return this way, with its id. */
  startCall: { callUUID?: string; handle: string; video?: boolean };
  /** Android: the phone leaves it to the app to show the call. */
  showIncoming: { callUUID: string };
  /** iOS. */
  audioActivated: Record<string, never>;
  audioDeactivated: Record<string, never>;
  /** The phone has dropped all calls. */
  reset: Record<string, never>;
  reachability: Record<string, never>;
  /** Android: dialled while the app was not in front; a closed app is started first. */
  startCallInBackground: { name: string; callUUID: string; handle: string };
}

/** The phone's own call screen. Its calls go by UUIDs in lower case. */
export interface CallScreen {
  setup(options: Record<string, unknown>): Promise<boolean>;
  setAvailable(available: boolean): void;
  enableConnectionService(): Promise<void>;
  canHoldSeveral(several: boolean): void;
  setReachable(): void;
  toForeground(): void;

  startCall(uuid: string, handle: string, name: string, kind: CallHandleKind, hasVideo: boolean): void;
  /** Rings. Android shows nothing here: its calls ring from the push. */
  displayIncoming(uuid: string, handle: string, name: string, kind: CallHandleKind, hasVideo: boolean): void;
  updateDisplay(uuid: string, name: string, handle: string, hasVideo?: boolean): void;
  setActive(uuid: string): void;
  /** iOS: starts the timer of an outgoing call. */
  reportConnected(uuid: string): void;
  reportEnded(uuid: string, reason: CallEndReason): void;
  endCall(uuid: string): void;
  rejectCall(uuid: string): void;
  setMuted(uuid: string, muted: boolean): void;
  /** Below Android 12. */
  setRoute(uuid: string, route: CallAudioRoute): void;

  on<Name extends keyof CallScreenEvents>(
    event: Name,
    handler: (payload: CallScreenEvents[Name]) => void,
  ): Subscription;
  /** Those of an earlier instance too. */
  removeAllListeners(event: keyof CallScreenEvents): void;
}
