import type { OutgoingConferenceOptions } from '../../calls/outgoingMedia';
import type { CallTimes } from '../../calls/state';
import type { RoomLinkSettings } from '../../conference/ShareConferenceLinkModal';
import type { RoomVisit } from '../../conference/visit/RoomVisit';
import type { Contact } from '../../contacts/contact';
import type { Account, ConferenceCall, Connection, RegistrationState } from '../../nuvrartc/types';
import type { Insets } from '../../platform/app';
import type { HangupReason } from '../../calls/hangupReasons';

/** What a running conference's screen needs of the app. */
export interface RoomSurroundings {
  /** The root's present message to the user. */
  systemMessage: string | null;
  muted: boolean;
  lookupContact(address: string): Contact | null;
  toggleMute(callUUID: string, muted: boolean): void;
  inviteToConferenceFunc(): void;
  goBackFunc(): void;
  linkSettings: RoomLinkSettings;
  isLandscape: boolean;
  insets: Insets;
}

/** What the screen of a running conference draws, and what it has the app do. */
export interface ConferenceBoxProps extends Omit<ConferenceProps, 'visit'> {
  call: ConferenceCall;
  visit: RoomVisit;
  hangup(): void;
}

export interface ConferenceProps extends RoomSurroundings {
  /** Null until the room is being joined. */
  visit: RoomVisit | null;
  /** How long the user has been there. */
  callState: CallTimes | null;
  enableFullScreen(): void;
  disableFullScreen(): void;
  /** The room being entered. */
  targetUri: string;
  /** The id of its conference. */
  callUUID: string | null;
  /** Running already when the screen comes back to it. */
  currentCall: ConferenceCall | null;
  proposedMedia: OutgoingConferenceOptions | null;
  participantsToInvite: string[];
  localMedia: MediaStream | null;
  connection: Connection | null;
  account: Account | null;
  registrationState: RegistrationState | null;
  iceServers: RTCIceServer[];
  reconnectingCall: boolean;
  /** The phone is locked: no home screen lies under the room. */
  isAboveLock: boolean;
  terminatedReason: string | null;
  callContact: Contact | null;
  /** The user has agreed to this conference in a call just now. */
  skipCountdown: boolean;
  countdownSkipped(): void;
  availableAudioDevices: readonly string[];
  selectedAudioDevice: string | null;
  selectAudioDevice(type: string): void;
  isTablet: boolean;
  isFolded: boolean;
  startRingback(): void;
  stopRingback(): void;
  hangupCall(callUUID: string | null, reason: HangupReason): void;
  /** While it is true, the home screen stays in view, and offers to cancel. */
  setAudioConferenceConnecting(connecting: boolean, cancel?: () => void): void;
  applyVideoEncoderParamsToPc(connection: RTCPeerConnection, label: string): void;
}
