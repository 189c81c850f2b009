/** What the app sees of the signalling library. The objects behind these types live in this folder. */

import type { Gate, Lets } from './Gate';
import type { StatsRecord } from './Statistics';
export type { Gate, Lets } from './Gate';
export type { StatsRecord } from './Statistics';
export type { MediaStats, ParsedStats, StreamStats } from './parseStats';
import type { ConferenceCall, ConferenceOptions } from './roomTypes';
import type { EncryptionMode, ZrtpCallEvents } from './zrtpTypes';

export type * from './roomTypes';
export type * from './zrtpTypes';

export interface Emitter<Events extends Record<string, unknown[]>> {
  on<Name extends keyof Events>(event: Name, listener: (...values: Events[Name]) => void): this;
  off<Name extends keyof Events>(event: Name, listener: (...values: Events[Name]) => void): this;
  once<Name extends keyof Events>(event: Name, listener: (...values: Events[Name]) => void): this;
  /** True when anybody listened. */
  emit<Name extends keyof Events>(event: Name, ...values: Events[Name]): boolean;
  removeAllListeners(event?: keyof Events): this;
}

export type ConnectionState = 'connecting' | 'ready' | 'disconnected' | 'closed';
export type RegistrationState = 'registering' | 'registered' | 'failed';
/** "received": said by somebody else in a room. */
export type MessageState =
  'received' | 'pending' | 'accepted' | 'delivered' | 'displayed' | 'failed' | 'error' | 'forbidden';
export type Disposition = 'delivered' | 'displayed' | 'error';
export type Done = (error?: Error | null) => void;
/** Milliseconds since 1970, or a date as text. */
export type When = Date | number | string;

export interface IdentityLike {
  uri: string;
  displayName: string;
  toString(): string;
}

export type MessageEvents = {
  stateChanged: [old: MessageState | null, state: MessageState];
  dispositionStateChanged: [old: Disposition | null, state: Disposition];
};

/** One message, sent or received. Always addressed without "sip:". A message sent into a room has no receiver. */
export interface Message<Receiver extends string | null = string> extends Emitter<MessageEvents> {
  readonly id: string;
  readonly contentType: string;
  readonly content: string;
  readonly sender: IdentityLike;
  readonly receiver: Receiver;
  /** The sender's clock. */
  readonly timestamp: Date;
  readonly type: string;
  /** Null for a message that somebody else sent. */
  readonly state: MessageState | null;
  readonly dispositionState: Disposition | null;
  readonly dispositionNotification: string[];
  /** Parsed JSON, the text when it does not parse, or null. */
  readonly metadata: unknown;
  readonly metadataString: string | null;
}

export interface StateReport {
  reason?: string;
  code?: number;
}

/** An entry of the server's journal: a message with the server's own time. */
export interface JournalEntry {
  id: string;
  contentType: string;
  content: string;
  sender: IdentityLike;
  receiver: string;
  timestamp: Date;
  /** The server's time in ISO form; never decreases from entry to entry. */
  time: string;
  state: MessageState | null;
  dispositionNotification: string[];
  metadata: unknown;
  metadataString: string | null;
}

export interface JournalPage {
  entries: JournalEntry[];
  more: boolean;
  /** On a last page that the client makes up after a failure. */
  error?: string;
}

export interface SendOptions {
  id?: string;
  timestamp?: When;
  /** A record travels as its JSON text. */
  metadata?: string | Record<string, unknown>;
  skipJournal?: boolean;
  skipDisposition?: boolean;
}

export interface StorageAnswer {
  code: number;
  data?: string;
  etag?: string;
  error?: string;
}

export interface StoreKeyRequest {
  /** Base64. */
  data: string;
  contentType: string;
  deviceId: string;
  deviceName: string;
  ifMatch?: string;
  ifNoneMatch?: '*';
}

export type CallState =
  'progress' | 'proceeding' | 'ringing' | 'early-media' | 'incoming' | 'accepted' | 'established' | 'terminated';

export interface Header {
  name: string;
  value: string;
}

export interface CallStateData {
  /** The call's. */
  id: string;
  /** Why the call ended. None when the caller gave up before this phone answered. */
  reason?: string;
  /** Of "proceeding": 110 once the other phone was woken, 180 while it rings. */
  code?: number;
  /** Of "accepted": the other side's extra headers. */
  headers?: Header[];
}

/** It outlives the screen that has begun it. */
export interface ScreenShareLike {
  stop(): void;
  /** Tells the other side, once. */
  signalStop(): void;
}

/**
 * What the app keeps on a call for as long as it lasts, so that the screens, the root and the engines share it. Whoever
 * needs a new note adds it here.
 */
export interface CallAnnotations {
  /** While the call shows this phone's screen. */
  _nuvraScreenShare?: ScreenShareLike;
  /** The user has agreed to show the screen: the next picture of the call begins with it. The request's id. */
  _nuvraPendingScreenShareStart?: string;
  /** The same of the other side. */
  _remotePeerSharing?: boolean;
  /** What the other side can do beside talking. */
  _nuvraPeerCapabilities?: string[];
  /** The other side knows what this phone can. */
  _nuvraCapabilitiesSent?: boolean;
  /** The server has said nothing for so long that the app has given the call up. */
  _nuvraTimedOut?: boolean;
  /** Nobody has pressed anything: the caller's calls are answered by themselves. */
  _nuvraAutoAnswered?: boolean;
  /** From somebody who looks after the user: the camera begins at once. */
  _nuvraCaregiverCall?: boolean;
  /** The other side can't seal its picture, so there is none. */
  _zrtpStrictNoVideo?: boolean;
  /** With which the call was placed or answered. */
  _encryptionMode?: EncryptionMode;
  /** How the other side can agree on keys. */
  _peerSupportsZrtp?: { version: number; suites: string[] };
  /** Extra headers of the answer. */
  _acceptedHeaders?: Header[];
  /** With what the other side talks, for the call's record. */
  _cdrRemoteUserAgent?: string;
  _cdrCodecs?: { audio?: { name: string; sampleRate: number }; video?: { name: string } };
}

/** What calls between two people and calls in a room have in common. */
export interface AnyCall extends CallAnnotations {
  /** Tells the figures of its media every second, for as long as they flow. */
  readonly statistics: Emitter<{ stats: [StatsRecord] }>;
  readonly id: string;
  /** Null until the first change is told. */
  readonly state: string | null;
  readonly direction: 'incoming' | 'outgoing';
  readonly remoteIdentity: IdentityLike;
  /** Null until the call has media to send or to wait for. */
  readonly _pc: RTCPeerConnection | null;
  /** Of an incoming call: what it offers. Set by the app. */
  mediaTypes?: { audio: boolean; video: boolean };
  /** All microphones and cameras of the call stand behind it. */
  readonly gate: Gate;
  getLocalStreams(): MediaStream[];
  getRemoteStreams(): MediaStream[];
  getSenders(): RTCRtpSender[];
  getReceivers(): RTCRtpReceiver[];
  terminate(): void;
}

export type CallEvents = ZrtpCallEvents & {
  /** Always on a later turn than the operation that causes it. "terminated" comes once. */
  stateChanged: [old: CallState | null, state: CallState, data: CallStateData];
  incomingMessage: [message: Message];
  streamAdded: [stream: MediaStream];
  /** The other side wants to add or remove video, and waits for `answerUpdate`. */
  updateRequest: [request: { remoteMediaDirections: MediaDirections }];
  /** On both sides, once the update is answered. */
  mediaUpdated: [media: { hasLocalVideo: boolean; hasRemoteVideo: boolean }];
  updateFailed: [error: Error];
};

export interface MediaDirections {
  /** As in the other side's latest description; empty without video. */
  video: RTCRtpTransceiverDirection[];
}

export interface CallOptions {
  localStream?: MediaStream | null;
  /** The rest stays at home until `gate` says otherwise. */
  lets?: Partial<Lets>;
  pcConfig?: RTCConfiguration;
  headers?: Header[];
}

/** A call between two people: one object from the first ring to the end. */
export interface Call extends AnyCall, Emitter<CallEvents> {
  readonly state: CallState | null;
  /** The same on both phones. */
  readonly _callId: string;
  /** Extra headers that came with an incoming call. */
  readonly headers: Header[];
  readonly remoteMediaDirections: MediaDirections;
  /** The other side's first description when it called, and when it answered. */
  readonly _incomingSdp: string | null;
  readonly _answerSdp: string | null;
  /** Nobody has answered it yet: after a lost connection, the server offers it again as another object. */
  readonly _isReplaceable: boolean;
  /** Set by the app. */
  enableInlineMessaging?: boolean;

  /** Throws "Invalid state for answering session" when the call was answered before, or is over. */
  answer(options: CallOptions): void;
  /** Prepares the way of the sound while the phone still rings. */
  prewarm(configuration: RTCConfiguration): Promise<void>;
  /** Asks the other side to take these tracks too. */
  addVideo(options: { localStream: MediaStream }): void;
  /** Without a stream, the other side's video comes in, and nothing goes out until a video track gets its sender. */
  answerUpdate(options: { localStream?: MediaStream }): void;
  sendMessage(body: string, contentType: string, options?: Record<string, unknown>, done?: Done): void;
  sendDtmf(digits: string): void;
  /** True when it was sent. */
  sendDtmfInfo(digit: string, ms: number): boolean;
  _closeRTCPeerConnection(): void;
}

export type AccountEvents = {
  registrationStateChanged: [old: RegistrationState | null, state: RegistrationState, data: { reason?: string }];
  incomingMessage: [message: Message];
  outgoingMessage: [message: Message];
  messageStateChanged: [id: string, state: MessageState, data: StateReport];
  syncConversations: [page: JournalPage];
  readConversation: [address: string];
  /** `time`: milliseconds since 1970; newer messages stay. */
  removeConversation: [address: string, time: number];
  removeMessage: [message: { id: string; sender: IdentityLike; receiver: string }];
  incomingCall: [call: Call, media: { audio: boolean; video: boolean }];
  outgoingCall: [call: Call];
  conferenceCall: [conference: ConferenceCall];
  missedCall: [data: { originator: { uri: string; displayName: string } }];
  conferenceInvite: [data: { id: string; originator: IdentityLike; room: string }];
  /** Others have removed the user from one that was given up here, while the line was lost. */
  removedFromConference: [data: { id: string }];
};

export type CallLinksOperation = 'list' | 'create' | 'update' | 'remove';
export interface CallLinksParameters {
  id?: string;
  name?: string;
  /** Milliseconds since 1970. */
  expires?: number;
}
export interface CallLinksAnswer {
  links: Record<string, unknown>[];
  /** The one that was made or changed. */
  link?: Record<string, unknown>;
}

export interface Account extends Emitter<AccountEvents> {
  readonly id: string;
  readonly displayName: string;
  readonly registrationState: RegistrationState | null;
  /** Opens the file transfer endpoint; set once the account is registered. */
  readonly transferToken: string | null;
  /** By conference id; shared by the successive account objects of one address. */
  readonly _confCalls: Map<string, ConferenceCall>;
  /** What others see from now on. Calls and rooms go on. */
  rename(displayName: string): void;
  register(): void;
  unregister(): void;
  sendMessage(address: string, body: string, contentType: string, options?: SendOptions, done?: Done): Message;
  sendDispositionNotification(address: string, id: string, timestamp: When, state: Disposition, done?: Done): void;
  removeMessage(message: { id: string; receiver: string }, done?: Done): void;
  removeConversation(address: string, time: When, done?: Done): void;
  markConversationRead(address: string, done?: Done): void;
  syncConversations(lastId: string | null, options?: { since?: When | null }): void;
  checkIfKeyExists(answer: (key: string | null) => void): void;
  fetchPrivateKey(etag: string | null, answer: (error: Error | null, result?: StorageAnswer) => void): void;
  storePrivateKey(request: StoreKeyRequest, answer: (error: Error | null, result?: StorageAnswer) => void): void;
  /** Null when nothing was started. "conferenceCall" is told before it returns. */
  joinConference(room: string, options: ConferenceOptions): ConferenceCall | null;
  setDeviceToken(token: string, platform: string, deviceId: string, silent: boolean, appId: string): void;
  /** "outgoingCall" is told before it returns, the first state later. The call keeps a given id. */
  call(target: string, options: CallOptions & { id?: string }): Call;
  /** Where the server has links by which others can call. */
  callLinks?(
    operation: CallLinksOperation,
    parameters: CallLinksParameters & { deviceId?: string; deviceName?: string },
    done: (error: string | null, answer?: CallLinksAnswer) => void,
  ): void;
}

export type AddressBookEvents = {
  dataLoaded: [];
  /** For good, as it seems: nobody should wait for it. */
  dataRefused: [];
  dataCacheLoaded: [];
  dataUpdated: [];
  dataDeleted: [event: { type: 'contact' | 'group'; data: { id: string; name: string } }];
  dataUpdateFailed: [event: { type: string; id: string; retryable: boolean; error: string }];
  avatars: [avatars: ServerPicture[]];
};

/** What the server tells of a contact's picture. */
export interface ServerAvatar {
  readonly etag?: string | undefined;
  readonly size?: number | undefined;
  /** Milliseconds since 1970. */
  readonly modified?: number | undefined;
  /** Of the device that stored it. */
  readonly device_id?: string | undefined;
  readonly content_type?: string | undefined;
}

/** A picture that has come, or with a `code` what has become of one that was sent or removed here. */
export interface ServerPicture {
  readonly id: string;
  readonly avatar: ServerAvatar & { readonly code?: number | undefined; readonly error?: string | undefined };
  /** In base64. */
  readonly data?: string | undefined;
}

/** What a write says of a contact's picture. */
export type PictureChange = { readonly deviceId: string | null; readonly deviceName?: string } & (
  | { readonly data: string; readonly contentType: string }
  | { readonly remove: true }
);

/** Pictures that needn't be fetched. */
export type KnownPictures = () => Promise<readonly { id: string; etag: string }[]>;

export interface ServerUri {
  id?: string;
  uri: string;
  type?: string;
  default?: boolean;
  attributes?: Record<string, unknown>;
}

/** Who may see whether the contact is there. Other clients write what they like. */
export interface ServerPolicy {
  policy?: unknown;
  subscribe?: unknown;
}

/** One person in the server's address book. Records are never changed in place: a write puts another one there. */
export interface ServerContact {
  readonly id: string;
  readonly name: string;
  readonly uris: readonly ServerUri[];
  readonly default_uri?: ServerUri | null;
  readonly dialog?: ServerPolicy;
  readonly presence?: ServerPolicy;
  readonly attributes: Readonly<Record<string, unknown>>;
  /** Of its picture. */
  readonly avatar?: ServerAvatar | undefined;
}

/** A picture that comes with it is all that is written; any other write leaves the picture as it is. */
export type WrittenContact = Omit<ServerContact, 'avatar'> & {
  readonly avatar?: ServerAvatar | PictureChange | undefined;
};

export interface ServerGroup {
  readonly id: string;
  readonly name: string;
  readonly attributes: Readonly<Record<string, unknown>>;
  /** The members themselves. */
  readonly contacts: readonly ServerContact[];
}

/** What a write sends of a group: of its members, only the ids matter. */
export type WrittenGroup = Omit<ServerGroup, 'contacts'> & { readonly contacts: readonly { readonly id: string }[] };

/** Why a write was refused, or that nobody answered it. */
export interface WriteError extends Error {
  /** False when the server would only refuse it again. */
  retryable?: boolean;
  /** Another device has changed the object meanwhile, and the book is being fetched. */
  isOutdated?: boolean;
}

/**
 * The account's address book, as the server has it and with the own writes. It stays empty while nobody listens to it: the
 * server may offer none.
 */
export interface AddressBook extends Emitter<AddressBookEvents> {
  readonly contacts: readonly ServerContact[];
  readonly groups: readonly ServerGroup[];
  readonly policies: readonly unknown[];
  addContact(contact: ServerContact, done: Done): void;
  updateContact(contact: WrittenContact, done: Done): void;
  deleteContact(id: string, done: Done): void;
  addGroup(group: WrittenGroup, done: Done): void;
  updateGroup(group: WrittenGroup, done: Done): void;
  deleteGroup(id: string, done: Done): void;
  /** As it will be once the own writes have arrived. */
  getContact(id: string): ServerContact | undefined;
  /** As the server has it now, as far as this phone knows. */
  getContactOnServer(id: string): ServerContact | undefined;
  getGroup(id: string): ServerGroup | undefined;
  /** Quickly, however large the group is. */
  isMember(group: string, contact: string): boolean;
  /** Asks the server for what has changed. */
  refresh(done: Done): void;
  /** From now on pictures are fetched too, but for those that are named. */
  setAvatarCache(known: KnownPictures): void;
}

export interface AccountOptions {
  account: string;
  password: string;
  displayName?: string;
  deviceId?: string;
  deviceName: string;
  incomingHeaderPrefixes?: string[];
}

export type ConnectionEvents = {
  stateChanged: [old: ConnectionState | null, state: ConnectionState];
  publicKey: [answer: { uri: string; publicKey: string | null }];
};

export interface Connection extends Emitter<ConnectionEvents> {
  /** Null until the first attempt begins. */
  readonly state: ConnectionState | null;
  readonly addressbook: AddressBook;
  /** By address. */
  readonly _accounts: ReadonlyMap<string, Account>;
  /** Takes any credentials; `register` tests them. */
  addAccount(options: AccountOptions, answer: (error: Error | null, account?: Account) => void): void;
  removeAccount(account: Account, done?: Done): void;
  lookupPublicKey(address: string): void;
  /** Rejects when the server does not answer in time. */
  ping(ms: number): Promise<void>;
  /** Connects now instead of waiting for the next try. */
  reconnect(): void;
  close(): void;
}
