import { Turns } from '../foundation/turns';
import type { Call } from '../nuvrartc/types';
import type { Autodialer } from './Autodialer';
import type { ParkedCall } from './callSwap';
import type { AskedForRoom } from './conferenceRequests';
import type { LastDialled } from './headsetRedial';
import type { ServerCallHistory } from './history/serverHistoryRules';
import type { TwoPersonCall } from './ofTwo/TwoPersonCall';
import type { OutgoingConferenceOptions } from './outgoingMedia';
import type { PushAcceptGate } from './pushAcceptGate';
import { Headphones, type RouteWatch } from './sound/audioRouteRules';

export const callsFields = () => ({
  _backToForegroundPending: false,

  /** Counts who asked for camera and microphone: only the last one gets them. */
  _mediaAttempts: 0,
  /** Streams that are closed, but whose devices are not given back yet. */
  _pendingTrackReleases: 0,

  ringbackActive: false,
  /** The route that the app defends during a call. */
  _routeWatch: null as RouteWatch | null,
  /** Waits until the phone has dealt with another choice, or lists the device. */
  _awaitedRoute: null as string | null,
  _headphones: new Headphones(),
  _proximitySensorOn: false,
  _stopLookingForDevices: null as (() => void) | null,
});

/** All of it goes with the account, whose calls end when it leaves. */
export const callsOfAccount = () => ({
  /** Brings the user home from a call that is over. */
  goToReadyTimer: null as (() => void) | null,
  conferenceEndedTimer: null as (() => void) | null,
  /** With what the last call, or conference, was started. */
  outgoingMedia: null as OutgoingConferenceOptions | null,
  /** For the redial by a headset's button; null until somebody was called since the start. */
  _lastDialedUri: null as LastDialled | null,
  /** When it was pressed, if the redial has to wait until the account is registered; else 0. */
  _pendingHeadsetRedial: 0,
  /** The last press on a notification's answer button. */
  _lastAcceptPress: null as { callUUID: string; at: number } | null,

  /** Calls of the last minutes: on whose card the user has decided, that a push has announced, and that were answered by themselves. */
  handledCalls: new Set<string>(),
  _handledPrepCalls: new Set<string>(),
  _autoAnsweredCalls: new Set<string>(),
  /** They are here, and the app doesn't follow them yet: it doesn't know who is who, or has to ask the phone. */
  _arrivingCalls: new Set<Call>(),
  /** The user was not to be disturbed. */
  _silencedCalls: new Set<string>(),
  _pushAcceptGate: null as PushAcceptGate | null,
  /** By call UUID: gives up waiting for a call that a push has announced. */
  _fcmCallHealthchecks: new Map<string, () => void>(),
  _terminatedCalls: new Map<string, unknown>(),
  /** Refused or answered, here or elsewhere: by call UUID and by SIP call id. */
  _unmissedCalls: new Set<string>(),
  /** Calls that rang when the connection was lost: the server offers them again. */
  _revivableIncomingCalls: new Map<string, { caller: string; callId: string; giveUp: () => void }>(),
  /** Accepted during another call, and answered once that one is gone. */
  _pendingSwapAccept: null as ParkedCall | null,

  /** Opened while a call rings, so that its answer is heard at once. */
  _prewarmedMicStream: null as MediaStream | null,
  _prewarmedMicCallUUID: null as string | null,
  _prewarmedPcCalls: new Map<string, Call>(),

  skipNextHangupTone: false,
  _autodialer: null as Autodialer | null,
  _cancelHistoryRefresh: null as (() => void) | null,

  /** Every request is dealt with once, however often it comes. */
  handledScreenShareRequestIds: new Set<string>(),
  handledConferenceRequestIds: new Set<string>(),
  _forgetScreenShareRequest: null as (() => void) | null,
  _forgetConferenceRequest: null as (() => void) | null,
  /** By the address of who was asked. */
  pendingOutgoingConferenceRequests: new Map<string, AskedForRoom>(),
  /** With whom the user talked when the open request came. */
  _conferenceRequestCall: null as Call | null,

  participantsToInvite: [] as string[],
  /** Where a call goes on, once both sides have agreed. */
  pendingConferenceJoinRoom: null as string | null,
  pendingConferenceJoinMedia: null as 'audio' | 'video' | null,
  pendingConferenceJoinMuted: false,
  /** Both sides have agreed: the call is over, and its room opens in a moment. */
  _cancelRoomEntry: null as (() => void) | null,
  /** By call UUID: everybody who was in the room. */
  _historyConferenceParticipants: new Map<string, string[]>(),

  /** As the server told it last; null until the account's row has been read. */
  _serverCallHistoryCache: null as string | null,
  _serverHistory: {
    isRunning: false,
    /** Came during a run. */
    queued: null as ServerCallHistory | null,
    /** Came before the contacts. */
    held: null as ServerCallHistory | null,
    last: null as ServerCallHistory | null,
    isFirstImportAwaited: false,
    /** From then on, missed calls that the server tells of count as unread. */
    isFirstImportOver: false,
    /**
     * Those that the phone knew when the account signed in, or the whole first history that it ever got for the account:
     * the user may have declined them elsewhere, so they mark nobody as missed. Null while there was no history.
     */
    oldCalls: null as ReadonlySet<string> | null,
  },
  /** The call whose report was asked for last. */
  _reportWanted: null as string | null,
  /** By call UUID. "cut off": it was recorded by hand when it was lost. */
  _recordingAnswers: new Map<string, 'agreed' | 'declined' | 'cut off'>(),
  /** With whom recordings from other devices were made, by transfer id. */
  _callRecordingParties: new Map<string, string>(),
  /** By Call-ID. */
  _callNoteTurns: new Turns(),
  /** Stops the call that waits to be placed again. */
  _cancelRedial: null as (() => void) | null,
  /** The call between two people that the user wants; when it is over, until the next one. */
  _callOfTwo: null as TwoPersonCall | null,
});
