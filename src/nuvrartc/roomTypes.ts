import type { Account, AnyCall, CallState, Emitter, IdentityLike, Lets, Message } from './types';

/** What the app sees of conference rooms. */

export interface RadioPtt {
  /** "keying" and "transmitting" hold the key down; the server may know more states. */
  state: string;
  by?: string;
  timeout?: number;
  reason?: string;
  /** Milliseconds since 1970. */
  receivedAt: number;
}

export type ParticipantState = 'progress' | 'established';

export type ParticipantEvents = {
  stateChanged: [old: ParticipantState | null, state: ParticipantState | null];
  streamAdded: [stream: MediaStream];
  muteChanged: [old: boolean | null, muted: boolean];
  radioPttChanged: [old: RadioPtt | null, status: RadioPtt | null];
  updated: [change: { audioLevel: number }];
};

/** Somebody else in the room, and the feed that brings their sound and picture. */
export interface Participant extends Emitter<ParticipantEvents> {
  /** Names the feed; the same for as long as they are in the room. */
  readonly id: string;
  readonly publisherId: string;
  readonly identity: IdentityLike;
  readonly conference: ConferenceCall;
  /** "webrtc", or "sip" and "bridge" for those who have no feed of their own. */
  readonly type: string;
  /** Null while no feed is attached. */
  readonly state: ParticipantState | null;
  /** What the server does to them; null when it has not said. */
  readonly muted: boolean | null;
  /** Of "sip" participants: 0 to 127. */
  readonly audioLevel: number;
  readonly radioPtt: RadioPtt | null;
  readonly videoPaused: boolean;
  readonly streams: MediaStream[];
  readonly _pc: RTCPeerConnection | null;
  attach(): void;
  /** `immediate`: they have left, so that the server need not be told. */
  detach(immediate?: boolean): void;
  pauseVideo(): void;
  resumeVideo(): void;
  getReceivers(): RTCRtpReceiver[];
}

/** The user in lists of the room's people. */
export interface LocalParticipantEntry {
  /** The conference id, twice. */
  id: string;
  publisherId: string;
  identity: IdentityLike;
  streams: MediaStream[];
}

export type RoomPerson = Participant | LocalParticipantEntry;

export interface SharedFile {
  readonly filename: string;
  readonly filesize: number;
  readonly uploader: IdentityLike;
  /** Of who shared it: their publisher id, or the own conference id. */
  readonly session: string;
}

export interface InviteStatus {
  /** As the server writes the address, maybe with "sip:" and parameters. */
  participant: string;
  /** "progress", "success" or "failed". */
  state: string;
  code: number;
  reason: string;
}

export type ConferenceEvents = {
  stateChanged: [old: CallState | null, state: CallState, data: { id: string; reason?: string }];
  localStreamAdded: [stream: MediaStream];
  /** How many seconds the conference had lasted when the user came in. */
  conferenceDuration: [seconds: number];
  participantJoined: [participant: Participant];
  participantLeft: [participant: Participant];
  /** The originator "videoroom" is the room itself. */
  roomConfigured: [change: { originator: IdentityLike | 'videoroom' | undefined; activeParticipants: RoomPerson[] }];
  /** The new ones only. */
  fileSharing: [files: SharedFile[]];
  message: [message: Message<string | null>];
  sendingMessage: [message: Message<string | null>];
  composingIndication: [news: { refresh: number | undefined; sender: IdentityLike; state: string }];
  /** Somebody muted everybody. */
  muteAudio: [by: { originator: IdentityLike | undefined }];
  /** Somebody asks the user to mute or unmute. */
  muteRequest: [request: { muted: boolean; originator: IdentityLike | undefined }];
  raisedHands: [hands: { raisedHands: RoomPerson[] }];
  inviteStatus: [status: InviteStatus];
};

export interface ConferenceOptions {
  /** A fresh one when left out. */
  id?: string;
  pcConfig?: RTCConfiguration;
  localStream: MediaStream;
  /** As in a call between two. */
  lets?: Partial<Lets>;
  audio: boolean;
  video: boolean;
  offerOptions?: RTCOfferOptions;
  /** Addresses to invite once the join is answered. */
  initialParticipants?: string[];
}

/** The user's stay in one room. Unlike a call between two it has `_participants`, and no `_callId`. */
export interface ConferenceCall extends AnyCall, Emitter<ConferenceEvents> {
  readonly account: Account;
  /** Null until the server says something; later mostly "progress", "accepted", "established" and "terminated". */
  readonly state: CallState | null;
  readonly direction: 'outgoing';
  readonly localIdentity: IdentityLike;
  /** The room. */
  readonly remoteIdentity: IdentityLike;
  readonly supportsAudio: boolean;
  readonly supportsVideo: boolean;
  readonly sharingScreen: boolean;
  readonly _participants: ReadonlyMap<string, Participant>;
  /** Publishes the user's media; null when the conference is over. */
  readonly _pc: RTCPeerConnection | null;

  readonly participants: Participant[];
  readonly activeParticipants: RoomPerson[];
  readonly sharedFiles: SharedFile[];
  readonly raisedHands: RoomPerson[];
  readonly messages: Message<string | null>[];

  /** With no sender found for the track, the last one is scaled. */
  scaleLocalTrack(track: MediaStreamTrack | MediaStream, factor: number): void;
  replaceTrack(
    old: MediaStreamTrack | null,
    track: MediaStreamTrack | null,
    keepOld?: boolean,
    done?: (replaced: true) => void,
  ): void;
  startScreensharing(screen: MediaStreamTrack): void;
  stopScreensharing(): void;

  /** Publisher ids; the conference id stands for the user. */
  configureRoom(active: string[], failed?: (error: Error) => void): void;
  inviteParticipants(addresses: string[]): void;
  /** Also withdraws invitations. */
  removeParticipants(addressesOrIds: string[]): void;
  sendMessage(content: string, contentType?: string): Message<string | null>;
  sendComposing(state: string): void;
  muteAudioParticipants(): void;
  muteParticipant(publisherId: string, muted: boolean): void;
  /** Answers the action's id; null when nothing was sent. */
  radioPtt(publisherId: string, action?: 'press' | 'release'): string | null;
  /** The user's own hand when nobody is named. */
  toggleHand(publisherId?: string): void;
}
