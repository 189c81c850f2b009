import type { CallRecordingFile } from '../../calls/history/savingRecordings';
import type { CallTimes } from '../../calls/state';
import type { AudioDevice } from '../../platform/modules';
import type { Contact, LocalProperties } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { ZrtpSession } from '../../media_security/ZrtpSession';
import type { Call } from '../../nuvrartc/types';
import type { Insets } from '../../platform/app';
import type { HangupReason } from '../../calls/hangupReasons';

/** What the root gives to every screen of a call. The controller hands it on as it is: what a screen misses is added here. */
export interface CallSurroundings {
  /** Also of one that is still to be placed. */
  callUUID: string | null;
  callContact: Contact | null;
  /** How long the call has been going on. */
  callState: CallTimes | null;
  /** The root's present message to the user. */
  systemMessage: string | null;
  pushAcceptInProgress: boolean;

  muted: boolean;
  toggleMute(callUUID: string, muted: boolean): void;
  callKeepSendDtmf(digits: string): void;
  availableAudioDevices: readonly string[];
  audioInputs: readonly AudioDevice[];
  selectedAudioDevice: string | null;
  selectAudioDevice(type: string): void;

  /** How the user likes the pictures of calls with somebody. */
  saveVideoCallPrefs(address: string, preferences: NonNullable<LocalProperties['videoCallPrefs']>): void;
  enableFullScreen(): void;
  disableFullScreen(): void;

  /** What the system's bars and the phone's own camera cover of the window. */
  insets: Insets;
  /** The user wants all calls recorded. */
  recordsCalls: boolean;
  /** By call UUID: whether the user has agreed to a recording. */
  recordingAnswers: Map<string, 'agreed' | 'declined'>;
  saveCallRecording(recording: CallRecordingFile): Promise<void>;

  /** Null: the two phones have no keys of their own for the call. */
  getZrtpSession(call: Call | null): ZrtpSession | null;
  markZrtpVerified(address: string, letters: string, emojis: string, provenKey: string | null): Promise<void>;
  resetContactZrtp(address: string): Promise<void>;

  isLandscape: boolean;
  isTablet: boolean;
  isFolded: boolean;
  /** The user's own address. */
  accountId: string;
  defaultConferenceDomain: string;
  /** Whom the user has chosen for a conference. */
  selectedContacts: readonly string[];
  sendMessage(address: string, message: ChatMessage, contentType: string): Promise<boolean>;
  /** Ends the call, and meets its people and these others in a room. */
  escalateToConference(addresses: string[]): void;
  /** Nobody is chosen any more. */
  finishInvite(): void;

  /** To the chat with the other side. */
  goBackFunc(): void;
  showLogs(): void;
  /** The dialogs in which places are shared and asked for, over the chat with the other side. */
  shareLocationFromCall?: (() => void) | undefined;
  requestLocationFromCall?: (() => void) | undefined;
}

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
