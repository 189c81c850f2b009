import type { Contact } from '../contacts/contact';
import type { AnyCall, Call } from '../nuvrartc/types';
import type { AudioDevice } from '../platform/modules';

export interface CallTimes {
  startTime: Date;
}

/** What the other side of a call asks, and nobody has answered yet. All empty while no dialog is open. */
interface OpenRequest {
  show: boolean;
  fromUri: string | null;
  requestId: string | null;
  /** Milliseconds since 1970. */
  expiresAt: number | null;
}
export type ScreenRequest = OpenRequest & { callId: string | null };
export type ConferenceRequest = OpenRequest & { room: string | null; media: 'audio' | 'video' };

const noRequest: OpenRequest = { show: false, fromUri: null, requestId: null, expiresAt: null };
export const noScreenRequest: ScreenRequest = { ...noRequest, callId: null };
export const noConferenceRequest: ConferenceRequest = { ...noRequest, room: null, media: 'audio' };

interface CallsStateOfAccount {
  screenShareRequestModal: ScreenRequest;
  conferenceRequestModal: ConferenceRequest;
  incomingCall: Call | null;
  currentCall: AnyCall | null;
  outgoingCallUUID: string | null;
  incomingCallUUID: string | null;
  /** By call UUID, from the answer to the end. */
  callsState: Record<string, CallTimes>;
  callContact: Contact | null;
  targetUri: string;
  /** An address that a dial link put into the dial field. */
  externalDialUri: { uri: string; raw: string; id: string } | null;
  localMedia: MediaStream | null;
  speakerPhoneEnabled: boolean | null;
  /** By call UUID, also of those that are still on their way. */
  mutedCalls: ReadonlySet<string>;
  reconnectingCall: boolean;
  terminatedReason: string | null;
  participantsToInvite: string[];
  myInvitedParties: Record<string, string[]>;
  inviteContacts: boolean;
  remoteConferenceRoom: string | null;
  remoteConferenceDomain: string | null;
  missedCalls: string[];
  pushAcceptInProgress: boolean;
  /** Of an accepted call that is still on its way. */
  remoteDisplayName: string | null;
  answeringCallOverlayUUID: string | null;
  showCallMeMaybeModal: boolean;
  showPaymentInfoModal: boolean;
  paymentInfoReason: string;
  hasAutoAnswerContacts: boolean;

  /** Whom the autodialer calls; null while it rests. The others are offered again the next time. */
  autoDialerUri: string | null;
  autoDialerRedialSeconds: number | null;
  autoDialerHangupSeconds: number | null;
  autoDialerAudio: boolean | null;
  autoDialerVideo: boolean | null;
}

/** Calls, and the sound devices that they use. */
export interface CallsState extends CallsStateOfAccount {
  audioInputs: AudioDevice[];
  audioOutputs: AudioDevice[];
  selectedDevice: AudioDevice | null;
  availableAudioDevices: string[];
  selectedAudioDevice: string | null;
  userChangedAudioDevice: boolean;
  waitForCommunicationsDevicesChanged: boolean;
  headsetIsPlugged: boolean;
  hasHeadset: boolean;
  proximityNear: boolean;
}

export const callsStateOfAccount = (): CallsStateOfAccount => ({
  screenShareRequestModal: noScreenRequest,
  conferenceRequestModal: noConferenceRequest,
  incomingCall: null,
  currentCall: null,
  outgoingCallUUID: null,
  incomingCallUUID: null,
  callsState: {},
  callContact: null,
  targetUri: '',
  externalDialUri: null,
  localMedia: null,
  speakerPhoneEnabled: null,
  mutedCalls: new Set(),
  reconnectingCall: false,
  terminatedReason: null,
  participantsToInvite: [],
  myInvitedParties: {},
  inviteContacts: false,
  remoteConferenceRoom: null,
  remoteConferenceDomain: null,
  missedCalls: [],
  pushAcceptInProgress: false,
  remoteDisplayName: null,
  answeringCallOverlayUUID: null,
  showCallMeMaybeModal: false,
  showPaymentInfoModal: false,
  paymentInfoReason: 'donate',
  hasAutoAnswerContacts: false,

  autoDialerUri: null,
  autoDialerRedialSeconds: null,
  autoDialerHangupSeconds: null,
  autoDialerAudio: null,
  autoDialerVideo: null,
});

export const firstCallsState = (): Omit<CallsState, keyof CallsStateOfAccount> => ({
  audioInputs: [],
  audioOutputs: [],
  selectedDevice: null,
  availableAudioDevices: [],
  selectedAudioDevice: null,
  userChangedAudioDevice: false,
  waitForCommunicationsDevicesChanged: false,
  headsetIsPlugged: false,
  hasHeadset: false,
  proximityNear: false,
});
