import type { Call, IdentityLike, JournalEntry, Message } from '../../nuvrartc/types';
import type { AudioDevice } from '../../platform/modules';
import { answers, resolves, standIns } from './standIn';

export interface StartCallOptions {
  audio?: boolean;
  video?: boolean;
  callUUID?: string;
  reconnect?: boolean;
  skipCountdown?: boolean;
  conference?: boolean;
}

export const pendingCalls = standIns({
  _holdIncomingCallForRevival: answers<(call: Call) => void>(),
  _isPushAcceptGateActive: answers<() => boolean>(false),
  _purgeStaleRecordingTempFiles: resolves<() => Promise<void>>(),
  _syncProximitySensor: answers<(origin: string) => void>(),
  _wiredHeadsetDetect: answers<(event: { isPlugged: boolean }) => void>(),
  anyContactHasAutoAnswer: answers<() => void>(),
  autoAnsweredEventHandler: answers<(event: { callUUID: string }) => void>(),
  audioManagerStop: answers<(callId?: string) => void>(),
  callKeepStartCall: resolves<(target: string, options: StartCallOptions) => Promise<void>>(),
  callKeepStartConference: resolves<(room: string, options?: Record<string, unknown>) => Promise<void>>(),
  cancelIncomingCall: answers<(callUUID: string) => void>(),
  closeLocalMedia: answers<() => void>(),
  getLastCallEvent: resolves<() => Promise<void>>(),
  handleProximity: answers<(event: { proximity: boolean }) => void>(),
  hangupCall: answers<(callId: string, reason: string) => void>(),
  /** Back to the chat with the other side, while the call goes on. */
  goBackToHomeFromCall: answers<() => void>(),
  headsetPresent: answers<() => boolean>(false),
  headsetRedial: answers<(source: string) => void>(),
  hideInternalAlertPanel: answers<(reason: string) => void>(),
  incomingCallFromPush:
    resolves<
      (callUUID: string, caller: string, name: string, media: 'audio' | 'video', flag: boolean) => Promise<void>
    >(),
  incomingCallFromWebSocket: answers<(call: Call, media: { audio: boolean; video: boolean }) => void>(),
  missedCall: answers<(data: { originator: { uri: string; displayName: string } }) => void>(),
  outgoingCall: answers<(call: Call) => void>(),
  /** A call history that came before the contacts is taken in now. */
  _onContactsReady: answers<() => void>(),
  processServerCallHistory: answers<(history: { placed: unknown[]; received: unknown[] }) => void>(),
  readDevicePhoneNumber: resolves<() => Promise<string>>(''),
  scheduleBackToForeground: answers<(origin: string) => void>(),
  /** Without a call, the id is empty. */
  _routeCallAudio: answers<(callId: string, device: AudioDevice) => void>(),
  /** Dark while the phone is at the ear. */
  _turnScreen: answers<(on: boolean) => void>(),
  selectAudioDevice: resolves<(type: string) => Promise<void>>(),
  setNativeInConferenceFlag: answers<(flag: boolean) => void>(),
  speakerphoneOff: answers<() => void>(),
  speakerphoneOn: answers<() => void>(),
  startConference: answers<(...values: unknown[]) => void>(),
  startCallFromCallKeeper: answers<(request: { handle?: string; callUUID?: string; video?: boolean }) => void>(),
  stopRingback: answers<() => void>(),
  toggleAutoAnswerMode: answers<() => void>(),
  /** Briefly. */
  vibrate: answers<() => void>(),
  videoCallNow: answers<() => boolean>(false),
  requestCameraPermission: resolves<() => Promise<boolean>>(true),
  placeCallRecording: resolves<(record: Record<string, unknown>) => Promise<void>>(),
  _handleCallDetailRecord: resolves<(message: Message | JournalEntry) => Promise<void>>(),
  _looksLikeCallRecording: answers<(metadata: unknown) => boolean>(false),
  _rerouteCallRecording: answers<(message: Message | JournalEntry, body?: string | null) => string | null>(null),
  conferenceInviteFromWebSocket: answers<(data: { id: string; originator: IdentityLike; room: string }) => void>(),
  outgoingConference: answers<(call: Call) => void>(),
  incomingConference:
    answers<
      (
        callUUID: string,
        room: string,
        originator: string,
        name: string,
        media: { audio: boolean; video: boolean },
        origin: string,
      ) => void
    >(),
  showConferenceModal: answers<() => void>(),
  hideConferenceModal: answers<() => void>(),
  escalateToConference: answers<(participants: string[]) => void>(),
});
