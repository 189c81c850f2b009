import type { Call } from '../nuvrartc/types';
import type { OutgoingCallOptions } from './outgoingMedia';

/** As the phone's call screen counts them. */
export const EndReason = { failed: 1, remoteEnded: 2, unanswered: 3, missed: 4 } as const;
export type EndReason = (typeof EndReason)[keyof typeof EndReason];

export type DtmfMode = 'info' | 'rfc4733' | 'inband';

/** What an accepted call is answered with; without `video`, with what the call offers. */
export type AnswerOptions = Partial<Pick<OutgoingCallOptions, 'audio' | 'video'>>;

/** Keeps the phone's own call screen in step with the calls of the app. All of it goes by the call's UUID. */
export interface CallManagerLike {
  /** Known over the connection; a call leaves when it has ended. */
  readonly _calls: ReadonlyMap<string, Call>;
  /** The user has accepted them. */
  readonly _acceptedCalls: ReadonlyMap<string, number>;
  readonly _rejectedCalls: ReadonlyMap<string, number>;
  /** The other side has ended them. */
  readonly _cancelledCalls: ReadonlyMap<string, number>;
  readonly _terminatedCalls: ReadonlyMap<string, number>;
  /** True where the system leaves the ringing to the app's own notifications. */
  readonly selfManaged: boolean;
  readonly countCalls: number;

  setAvailable(available: boolean): void;
  heartbeat(): void;
  backToForeground(): void;
  /** False when the call is known already. */
  addWebsocketCall(call: Call): boolean;
  /** A call that is held until the server offers it again. */
  forgetCall(callUUID: string): void;
  startOutgoingCall(call: Call): void;
  incomingCallFromPush(callUUID: string, caller: string, name: string, media: 'audio' | 'video'): void;
  incomingCallFromWebSocket(call: Call, autoAccept?: boolean, silenced?: boolean): void;
  handleConference(
    callUUID: string,
    room: string,
    inviter: string,
    name: string,
    media: { audio: boolean; video: boolean },
    source: 'push' | 'websocket' | 'url',
  ): void;
  /** Ends it wherever it still is, and is the one that the others call. */
  endCall(callUUID: string, reason?: EndReason): void;
  acceptCall(callUUID: string, options?: AnswerOptions): void;
  rejectCall(callUUID: string): void;
  setCurrentCallActive(callUUID: string): void;
  reportConnectedOutgoingCall(callUUID: string): void;
  reportHasVideo(callUUID: string, hasVideo: boolean, name: string, address: string): void;
  setMutedCall(callUUID: string, muted?: boolean): void;
  sendDTMF(callUUID: string, digits: string, mode: DtmfMode): void;
  destroy(): void;
}
