import type { SimulatedPerson } from '../conference/SimulatedSeats';
import type { ServerContact } from '../../src/nuvrartc/types';
import type { RequestKind, WireGroup } from '../../src/nuvrartc/wire';

/**
 * What tests and `npm start` may ask of the server beside what it does for everybody. Every call is plain data, so that
 * another process can make it over HTTP (see `remoteControls`).
 */
export interface ServerControls {
  /** Makes the account, or gives it this password, name and keys. */
  seedAccount(account: SeededAccount): Promise<void>;
  /** Without the notice that a change of the escrowed key sends. */
  deleteEscrowedKey(account: string): Promise<void>;

  /** Ends the sockets of one account, or all, as a lost network would. The server goes on taking new ones. */
  cutSockets(account?: string): Promise<void>;
  /** Nobody gets an answer any more, until `comeBack`. */
  goDown(): Promise<void>;
  comeBack(): Promise<void>;

  disturbRegistrations(disturbance: RegistrationDisturbance): Promise<void>;
  disturbMessages(disturbance: MessageDisturbance): Promise<void>;
  disturbHttp(disturbance: HttpDisturbance): Promise<void>;
  /** Of accounts; contacts have `disturbBook`. */
  disturbRequests(disturbance: RequestDisturbance): Promise<void>;
  disturbBook(disturbance: BookDisturbance | PictureDisturbance): Promise<void>;
  /** What phones are told of calls and messages while their app may be closed. */
  disturbPushes(disturbance: RingDisturbance): Promise<void>;
  /** Calls on their way to the app itself. */
  disturbInvites(disturbance: RingDisturbance): Promise<void>;
  /** No extra headers reach the other side of a call any more. */
  stripHeaders(): Promise<void>;
  /** The keys that calls agree on arrive unsigned. */
  stripSignatures(): Promise<void>;
  /** Ends all disturbances; what is still held back goes on its way. */
  calmDown(): Promise<void>;

  /** The address book as a client would fetch it now. */
  bookOf(account: string): Promise<SeededBook>;
  /** From now on the account has an empty one, as after a disk that nobody had a copy of. */
  loseBook(account: string): Promise<void>;

  /** From now on the server plays this callee, whoever else has the address. */
  setCallee(address: string, behaviour: CalleeBehaviour): Promise<void>;
  /** Lays fields over what the server tells of a call that is over. */
  setCallSummary(callId: string, fields: Record<string, unknown>): Promise<void>;
  /** All keys that were pressed for somebody during calls. */
  digitsOf(address: string): Promise<string>;

  /** Delivers a message that nobody sent, and answers its id. */
  injectMessage(message: InjectedMessage): Promise<string>;
  /** The latest frames of all sockets, oldest first, without login answers and tokens. */
  relayLog(): Promise<RelayedFrame[]>;

  /** Somebody whom nobody plays comes into a conference room, "tea@conference.alpha.test". */
  seatInRoom(room: string, person: SimulatedPerson): Promise<void>;
  changeSeat(room: string, uri: string, change: Pick<SimulatedPerson, 'muted' | 'level'>): Promise<void>;
  leaveSeat(room: string, uri: string): Promise<void>;
  /** Keeps somebody's sound and picture from the others, or lets them through again. */
  withholdMedia(room: string, address: string, isWithheld?: boolean): Promise<void>;
  /** Who sits in the room, and how many packets they have sent. */
  roomReport(room: string): Promise<ReportedSeat[]>;
}

export interface ReportedSeat {
  uri: string;
  type: string;
  sound: number;
  picture: number;
}

export const controlNames = [
  'seedAccount',
  'deleteEscrowedKey',
  'cutSockets',
  'goDown',
  'comeBack',
  'disturbRegistrations',
  'disturbMessages',
  'disturbHttp',
  'disturbRequests',
  'disturbBook',
  'disturbPushes',
  'disturbInvites',
  'bookOf',
  'loseBook',
  'stripHeaders',
  'stripSignatures',
  'calmDown',
  'setCallee',
  'setCallSummary',
  'digitsOf',
  'injectMessage',
  'relayLog',
  'seatInRoom',
  'changeSeat',
  'leaveSeat',
  'withholdMedia',
  'roomReport',
] as const satisfies (keyof ServerControls)[];

export interface SeededAccount {
  address: string;
  password: string;
  displayName?: string;
  email?: string;
  /** Armoured. */
  publicKey?: string;
  /** What the account's escrow holds, in base64. */
  escrowedKey?: string;
  /** As another maker's client would leave them. */
  book?: Partial<SeededBook>;
  pstn?: Partial<Pstn>;
  /** That the account had before. */
  calls?: SeededCalls;
}

export interface SeededCall {
  callId: string;
  peer: string;
  name?: string;
  /** Milliseconds since 1970. */
  at: number;
  seconds?: number;
  video?: boolean;
}

export interface SeededCalls {
  placed?: SeededCall[];
  received?: SeededCall[];
}

export interface SeededBook {
  contacts: (Partial<ServerContact> & { id: string })[];
  /** Members by id. */
  groups: (Partial<WireGroup> & { id: string })[];
  /** In base64, by contact. */
  pictures?: Record<string, string>;
}

export type BookRequest = Extract<RequestKind, `addressbook-${string}`>;

export interface BookDisturbance extends Limited {
  account?: string;
  request: BookRequest;
  /** "empty": as if the book were lost. "groups only": damaged. Any other text is what the client is told, "503 Busy". */
  what: 'no answer' | 'empty' | 'groups only' | (string & {});
}

/** The server refuses pictures: each is too large, or no room is left. */
export interface PictureDisturbance extends Limited {
  account?: string;
  pictureCode: 413 | 507;
}

/** What an account may do on the telephone network. */
export interface Pstn {
  enabled: boolean;
  prepaid: boolean;
  balance: number | null;
  currency: string | null;
  today: string | null;
}

/** "ring": nobody answers. A code with its reason is how the call ends at once. */
export type CalleeBehaviour = 'echo' | 'ring' | 'busy' | { code: number; reason: string };

interface Limited {
  /** How often it happens; without end when left out. */
  times?: number;
}

export interface RegistrationDisturbance extends Limited {
  account?: string;
  /** What the client is told, "503 Service Unavailable"; without a reason it gets no answer. */
  reason?: string;
}

export interface MessageDisturbance extends Limited {
  contentType?: string;
  sender?: string;
  /** "sending": between the sender and the server, so that no answer comes. "delivery" (default): on to the receiver. */
  on?: 'sending' | 'delivery';
  what: 'drop' | 'repeat' | { delayMs: number };
}

export interface RingDisturbance extends Limited {
  /** Whose phones. */
  account?: string;
  what: 'drop' | 'repeat' | { delayMs: number };
}

export interface HttpDisturbance extends Limited {
  /** Beginning of the path, "/filetransfer". */
  path: string;
  method?: string;
  what: 'no answer' | { status: number } | { delayMs: number };
}

export interface RequestDisturbance extends Limited {
  request: RequestKind;
  /** What the client is told, "500 Server error". */
  reason: string;
}

export interface InjectedMessage {
  sender: string;
  receiver: string;
  contentType: string;
  content: string;
  senderName?: string;
  metadata?: string;
  id?: string;
  /** ISO text; now when left out. */
  timestamp?: string;
  skipJournal?: boolean;
}

export interface RelayedFrame {
  /** Milliseconds since 1970. */
  at: number;
  direction: 'to server' | 'to client';
  /** Accounts registered on the socket at that moment. */
  accounts: string[];
  /** Parsed JSON; the text itself when it was none. */
  frame: unknown;
}
