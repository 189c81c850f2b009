import type { Call, IdentityLike, JournalEntry, Message, ConferenceCall } from '../../nuvrartc/types';
import type { AudioDevice } from '../../platform/modules';
import type { Contact } from '../../contacts/contact';
import type { AnswerOptions } from '../../calls/CallManagerLike';
import type { ConferenceOptions, OutgoingCallOptions } from '../../calls/outgoingMedia';
import type { Route } from '../routes/routes';
import { answers, resolves, standIns } from './standIn';

export interface CallLinksAnswer {
  links: Record<string, unknown>[];
  link?: Record<string, unknown>;
}

export interface CallStateData {
  id: string;
  reason?: string;
  code?: number;
  headers?: { name: string; value: string }[];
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
  /** Calls somebody: checks, permissions, media, and the call screen on the way. */
  callKeepStartCall: resolves<(target: string, options: OutgoingCallOptions) => Promise<void>>(),
  callKeepStartConference: resolves<(room: string, options?: Partial<ConferenceOptions>) => Promise<void>>(),
  cancelIncomingCall: answers<(callUUID: string) => void>(),
  closeLocalMedia: answers<() => void>(),
  /** The outcome shows in `localMedia`; with a route, the user gets there once the media is open. */
  getLocalMedia:
    resolves<
      (constraints?: MediaStreamConstraints, nextRoute?: Route | null, callUUID?: string | null) => Promise<void>
    >(),
  /** The user's choice of camera or microphone, also for later calls. */
  setDevice: answers<(device: { kind: string; deviceId: string; label: string } | null) => void>(),
  startCallWhenReady:
    answers<(target: string, options: ConferenceOptions & { conference?: boolean; domain?: string | null }) => void>(),
  /** True when dialling may go on: telephone numbers need a number of the user's own. */
  ensurePstnCallerIdCaptured: resolves<(targets: string | readonly string[]) => Promise<boolean>>(true),
  /** Links by which people without an account can call. Rejects with what to tell the user. */
  callLinks: resolves<
    (
      operation: 'list' | 'create' | 'update' | 'remove',
      parameters?: { id?: string; name?: string; expires?: number },
    ) => Promise<CallLinksAnswer>
  >({ links: [] }),
  /** The one handler of every state change of every call. */
  callStateChanged: answers<(old: string, state: string, data: CallStateData) => void>(),
  /** Answers whether it is one; without a call, the current one counts. */
  isConference: answers<(call?: Call | null) => boolean>(false),
  finishInviteToConference: answers<() => void>(),
  callKeepAcceptCall:
    resolves<
      (
        callUUID: string,
        options?: AnswerOptions & { event?: string; toUri?: string; fromUri?: string },
      ) => Promise<void>
    >(),
  callKeepRejectCall: answers<(callUUID: string) => void>(),
  /** True for a call that the user, or a rule, has refused; by call UUID or SIP call id. */
  _wasDeclinedNotMissed: answers<(id: string) => boolean>(false),
  callKeepSendDtmf: answers<(digits: string) => void>(),
  toggleMute: answers<(callUUID: string, muted: boolean) => void>(),
  toggleSpeakerPhone: answers<() => void>(),
  /** Switches the sensor at the ear on or off for good. */
  toggleProximity: answers<() => void>(),
  startRingback: answers<() => void>(),
  startAutoDialer:
    answers<
      (
        contact: Pick<Contact, 'uri'>,
        options: { redialSeconds?: number; hangupSeconds?: number; audio?: boolean; video?: boolean },
      ) => void
    >(),
  /** Stops the autodialer when it calls this contact. */
  toggleAutoDialer: answers<(contact: Pick<Contact, 'uri'>) => void>(),
  /** Asks whether to open the app's page in the phone's settings. */
  openAppSettings: answers<(message?: string) => void>(),
  getLastCallEvent: resolves<() => Promise<void>>(),
  handleProximity: answers<(event: { proximity: boolean }) => void>(),
  /** The one way to end a call. The reason decides what happens next. */
  hangupCall: answers<(callUUID: string | null, reason: string) => void>(),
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
  /** `origin` names who asks. */
  requestMicPermission: resolves<(origin: string) => Promise<boolean>>(true),
  placeCallRecording: resolves<(record: Record<string, unknown>) => Promise<void>>(),
  _handleCallDetailRecord: resolves<(message: Message | JournalEntry) => Promise<void>>(),
  _looksLikeCallRecording: answers<(metadata: unknown) => boolean>(false),
  _rerouteCallRecording: answers<(message: Message | JournalEntry, body?: string | null) => string | null>(null),
  conferenceInviteFromWebSocket: answers<(data: { id: string; originator: IdentityLike; room: string }) => void>(),
  outgoingConference: answers<(conference: ConferenceCall) => void>(),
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
