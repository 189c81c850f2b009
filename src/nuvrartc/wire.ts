import { bookContact, bookGroup, bookPage, pictureOfContact, pictureOutcome, writtenPicture } from './bookWire';
import { candidate, person, type RoomEventName, type RoomRequestKind, roomEvents, roomExchanges } from './roomWire';
import {
  address,
  flag,
  id,
  list,
  Malformed,
  nullable,
  number,
  oneOf,
  optional,
  record,
  type Shape,
  type Shaped,
  text,
  time,
  wellFormed,
} from './shapes';

/**
 * What travels over the WebSocket, as JSON texts:
 *
 *   request  { nuvrartc: kind, transaction, account, ...arguments }
 *   answer   { transaction, ...results }  or  { transaction, error }
 *   event    { event: name, account, ...data }
 *
 * A new request or event is a new row in the tables below; both sides get its types and its parser from there.
 */

export type {
  BookAvatar,
  BookPage,
  PictureOfContact,
  PictureOutcome,
  WireGroup,
  WrittenPicture,
} from './bookWire';

export const MAX_FRAME_BYTES = 8 * 1024 * 1024;

/** Such a frame would cost its sender the socket. */
export function isTooLong(frame: string): boolean {
  if (frame.length * 3 <= MAX_FRAME_BYTES) return false; // no character takes more bytes in UTF-8
  return new TextEncoder().encode(frame).length > MAX_FRAME_BYTES;
}

export const messageStates = ['pending', 'accepted', 'delivered', 'displayed', 'failed', 'error', 'forbidden'] as const;
export type SentState = (typeof messageStates)[number];
export const dispositions = ['delivered', 'displayed', 'error'] as const;

/** Metadata is JSON text; anything else counts as none. */
const metadata: Shape<string | undefined> = (value) => (typeof value === 'string' ? value : undefined);

const callLink = record({
  id: text,
  name: text,
  token: text,
  /** Milliseconds since 1970. */
  expires: number,
  expired: flag,
  calls: number,
  last_call: nullable(number),
});
export type WireCallLink = Shaped<typeof callLink>;

const messageFields = {
  message_id: text,
  content_type: text,
  content: text,
  sender: person,
  receiver: address,
  /** The sender's clock. */
  timestamp: time,
  type: text,
  disposition_notification: list(text),
  metadata,
  /** Present on the sender's own messages. */
  state: optional(oneOf(messageStates)),
};
const message = record(messageFields);

/** `message_id` is the entry's id, `time` the server's clock: it never decreases from entry to entry. */
const journalEntry = record({ ...messageFields, time });

const nothing = record({});
const bookWrite = { account: address, id: text, since: nullable(number) };
const storageAnswer = record({ code: number, data: optional(text), etag: optional(text), reason: optional(text) });

/** Extra ones, whose names begin with "X-". */
const headers = list(record({ name: text, value: text }));
const candidates = list(candidate);
export const callStates = [
  'progress',
  'proceeding',
  'ringing',
  'early-media',
  'accepted',
  'established',
  'terminated',
] as const;

interface Exchange<Arguments, Results> {
  request: Shape<Arguments>;
  answer: Shape<Results>;
}
const exchange = <A, R>(request: Shape<A>, answer: Shape<R>): Exchange<A, R> => ({ request, answer });

const exchanges = {
  'connection-ping': exchange(nothing, nothing),
  /** Null for whatever has no published key, be it an address of this server or not. */
  'connection-lookup-public-key': exchange(record({ address: text }), record({ public_key: nullable(text) })),
  /** Ends the account's registration on this socket. Its push token, calls and conferences stay. */
  'connection-remove-account': exchange(record({ account: address }), nothing),

  /**
   * Asked twice: without `login` the answer is a `nonce`, good for one try on this socket; with it the account is registered
   * and the answer holds the `transfer_token`. A refusal's error is the reason that the user's app sees.
   */
  'account-register': exchange(
    record({
      account: address,
      display_name: text,
      device_id: text,
      device_name: text,
      user_agent: optional(text),
      /** By id, those that this run of the app holds: the server ends what else the device has. */
      calls: optional(list(text)),
      login: optional(record({ nonce: text, client_nonce: text, response: text })),
    }),
    /** `calls`: which of them still go on, or have an end that the device will hear next. */
    record({ nonce: optional(text), transfer_token: optional(text), calls: optional(list(text)) }),
  ),
  /** Ends the registration and deletes the push token. */
  'account-unregister': exchange(record({ account: address }), nothing),
  'account-set-device-token': exchange(
    record({ account: address, token: text, platform: text, device_id: text, silent: flag, app_id: text }),
    nothing,
  ),

  'account-send-message': exchange(
    record({
      account: address,
      receiver: address,
      message_id: id,
      content_type: text,
      content: text,
      timestamp: time,
      metadata,
      skip_journal: optional(flag),
      skip_disposition: optional(flag),
    }),
    nothing,
  ),
  /** `receiver` is who sent the message; `timestamp` is the message's. */
  'account-send-disposition-notification': exchange(
    record({ account: address, receiver: address, message_id: text, timestamp: time, state: oneOf(dispositions) }),
    nothing,
  ),
  /** `receiver` is the other side of the conversation that holds the message. */
  'account-remove-message': exchange(record({ account: address, message_id: text, receiver: address }), nothing),
  'account-remove-conversation': exchange(record({ account: address, contact: address, time }), nothing),
  'account-mark-conversation-read': exchange(record({ account: address, contact: address }), nothing),

  /**
   * One page, oldest entry first. The first request names `last_id` and `since`; each following one also hands back the
   * `next` of the page before, which stays good when that page's last entry has left the journal meanwhile.
   */
  'account-sync-conversations': exchange(
    record({ account: address, last_id: nullable(text), since: optional(time), next: optional(text) }),
    /** `next` is null on the last page. */
    record({ entries: wellFormed(journalEntry), next: nullable(text) }),
  ),

  'account-check-if-key-exists': exchange(record({ account: address }), record({ public_key: nullable(text) })),
  'account-fetch-private-key': exchange(record({ account: address, etag: nullable(text) }), storageAnswer),
  'account-store-private-key': exchange(
    record({
      account: address,
      /** Base64. */
      data: text,
      content_type: text,
      device_id: text,
      device_name: text,
      if_match: optional(text),
      if_none_match: optional(oneOf(['*'])),
    }),
    storageAnswer,
  ),

  /** In pages: everything for null. Refused with 410 for a version that the server doesn't know. */
  'addressbook-fetch': exchange(record({ account: address, since: nullable(number) }), bookPage),
  /**
   * A write replaces the whole object. `since` is the version that its author fetched last: the server refuses with 409 when
   * another device has changed the object after that.
   */
  'addressbook-add-contact': exchange(record({ ...bookWrite, contact: bookContact }), nothing),
  /** A picture travels without the rest of its contact, and without `since`: nothing else is changed by it. */
  'addressbook-update-contact': exchange(
    record({ ...bookWrite, contact: optional(bookContact), avatar: optional(writtenPicture) }),
    record({ avatar: optional(pictureOutcome) }),
  ),
  'addressbook-fetch-pictures': exchange(
    record({ account: address, ids: list(text) }),
    record({ pictures: wellFormed(pictureOfContact) }),
  ),
  'addressbook-delete-contact': exchange(record({ account: address, id: text }), nothing),
  'addressbook-add-group': exchange(record({ ...bookWrite, group: bookGroup }), nothing),
  'addressbook-update-group': exchange(record({ ...bookWrite, group: bookGroup }), nothing),
  'addressbook-delete-group': exchange(record(bookWrite), nothing),

  /** Addresses by which somebody can call for a limited time, without learning whom. */
  'account-call-links': exchange(
    record({
      account: address,
      operation: oneOf(['list', 'create', 'update', 'remove']),
      id: optional(text),
      name: optional(text),
      expires: optional(number),
      device_id: optional(text),
      device_name: optional(text),
    }),
    record({ links: list(callLink), link: optional(callLink) }),
  ),

  /** `call` is the caller's own id; the answer holds the one that both sides share. */
  'account-call': exchange(
    record({ account: address, call: text, target: text, sdp: text, headers }),
    record({ call_id: text }),
  ),
  'call-answer': exchange(record({ account: address, call: text, sdp: text, headers }), nothing),
  /** A new offer while the call goes on, and the answer to one of the other side's. */
  'call-update': exchange(record({ account: address, call: text, sdp: text }), nothing),
  'call-answer-update': exchange(record({ account: address, call: text, sdp: text }), nothing),
  'call-candidates': exchange(record({ account: address, call: text, candidates }), nothing),
  'call-send-message': exchange(
    record({ account: address, call: text, message_id: text, content_type: text, content: text }),
    nothing,
  ),
  'call-send-dtmf': exchange(record({ account: address, call: text, digits: text }), nothing),
  'call-terminate': exchange(record({ account: address, call: text }), nothing),

  ...roomExchanges,
};

const events = {
  'incoming-message': record({ account: address, message }),
  /** A message that another device of the account sent. */
  'outgoing-message': record({ account: address, message }),
  'message-state-changed': record({
    account: address,
    message_id: text,
    state: oneOf(messageStates),
    reason: optional(text),
    code: optional(number),
  }),
  'read-conversation': record({ account: address, contact: address }),
  'remove-conversation': record({ account: address, contact: address, time }),
  /** `sender` is who removed the message, `receiver` the other side of the conversation. */
  'remove-message': record({ account: address, message_id: text, sender: person, receiver: address }),

  /** `call` is this device's id for the call, and stays the same when the call is offered again. */
  'incoming-call': record({ account: address, call: text, call_id: text, sender: person, sdp: text, headers }),
  /** `sdp` and `headers` come with "accepted". */
  'call-state-changed': record({
    account: address,
    call: text,
    state: oneOf(callStates),
    code: optional(number),
    reason: optional(text),
    headers: optional(headers),
    sdp: optional(text),
  }),
  'call-update': record({ account: address, call: text, sdp: text }),
  'call-update-answered': record({ account: address, call: text, sdp: text }),
  'call-candidates': record({ account: address, call: text, candidates }),
  'call-message': record({
    account: address,
    call: text,
    sender: person,
    message_id: text,
    content_type: text,
    content: text,
  }),
  /** Somebody called while this device could not even ring. */
  'missed-call': record({ account: address, originator: person }),

  /** Somebody waits in a room. */
  'conference-invite': record({ account: address, id: text, originator: person, room: address }),
  ...roomEvents,
};

export type {
  PublisherRecord,
  RadioPttStatus,
  RoomEventName,
  RoomRequestKind,
  SharedFileRecord,
  WireCandidate,
} from './roomWire';

export const isRoomEvent = (event: Event): event is RoomEvent => event.event in roomEvents;

export type RequestKind = keyof typeof exchanges;
export type Arguments = { [Kind in RequestKind]: Shaped<(typeof exchanges)[Kind]['request']> };
export type Results = { [Kind in RequestKind]: Shaped<(typeof exchanges)[Kind]['answer']> };
export type EventName = keyof typeof events;
export type EventData = { [Name in EventName]: Shaped<(typeof events)[Name]> };

export type WirePerson = Shaped<typeof person>;
export type WireMessage = Shaped<typeof message>;
export type WireJournalEntry = Shaped<typeof journalEntry>;
export type StorageResults = Shaped<typeof storageAnswer>;

export type Request = {
  [Kind in RequestKind]: { kind: Kind; transaction: string; arguments: Arguments[Kind] };
}[RequestKind];
/** A frame that is no request; with a `transaction` the sender can be told. */
export interface Refusal {
  kind: null;
  transaction: string | null;
  error: string;
}

/** As the room's client writes it; the account adds itself. */
export type RoomRequest = {
  [Kind in RoomRequestKind]: { nuvrartc: Kind } & Omit<Arguments[Kind], 'account'> & { account?: string };
}[RoomRequestKind];
export type RoomEvent = Extract<Event, { event: RoomEventName }>;

export type Event = { [Name in EventName]: { event: Name; data: EventData[Name] } }[EventName];
/** An answer whose results `readResults` takes out, since only the asker knows their kind. */
export interface Answer {
  event: null;
  transaction: string;
  error: string | null;
  frame: unknown;
}

export function parseRequest(frame: string): Request | Refusal {
  const given = parseObject(frame);
  const transaction = typeof given?.transaction === 'string' ? given.transaction : null;
  if (!given || transaction === null) return { kind: null, transaction, error: '400 Not a request' };
  const kind = given.nuvrartc;
  if (!isKey(exchanges, kind)) return { kind: null, transaction, error: '501 Unknown request' };
  try {
    return { kind, transaction, arguments: exchanges[kind].request(given, kind) } as Request;
  } catch (error) {
    if (!(error instanceof Malformed)) throw error;
    return { kind: null, transaction, error: `400 ${error.message}` };
  }
}

/** Null for a frame that is neither an answer nor an event of ours. */
export function parseServerFrame(frame: string): Answer | Event | null {
  const given = parseObject(frame);
  if (!given) return null;
  if (typeof given.transaction === 'string') {
    const error = typeof given.error === 'string' ? given.error : null;
    return { event: null, transaction: given.transaction, error, frame: given };
  }
  const event = given.event;
  if (!isKey(events, event)) return null;
  try {
    return { event, data: events[event](given, event) } as Event;
  } catch (error) {
    if (!(error instanceof Malformed)) throw error;
    return null;
  }
}

/** Throws `Malformed` for an answer that does not fit its request. */
export function readResults<Kind extends RequestKind>(kind: Kind, answer: Answer): Results[Kind] {
  return exchanges[kind].answer(answer.frame, kind) as Results[Kind];
}

export function writeRequest<Kind extends RequestKind>(
  kind: Kind,
  transaction: string,
  values: Arguments[Kind],
): string {
  return JSON.stringify({ nuvrartc: kind, transaction, ...values });
}

export function writeAnswer<Kind extends RequestKind>(transaction: string, results: Results[Kind]): string {
  return JSON.stringify({ transaction, ...results });
}

export function writeRefusal(transaction: string, error: string): string {
  return JSON.stringify({ transaction, error });
}

export function writeEvent<Name extends EventName>(event: Name, data: EventData[Name]): string {
  return JSON.stringify({ event, ...data });
}

/** What the server keeps in place of a password. */
export function passwordHash(md5: (text: string) => string, account: string, password: string): string {
  const [user, realm] = account.split('@');
  return md5(`${user}:${realm}:${password}`);
}

/** The proof of a password in `login.response`: HTTP Digest with qop "auth". */
export function loginResponse(
  md5: (text: string) => string,
  login: { account: string; passwordHash: string; nonce: string; clientNonce: string },
): string {
  const request = md5(`REGISTER:sip:${login.account}`);
  return md5([login.passwordHash, login.nonce, '00000001', login.clientNonce, 'auth', request].join(':'));
}

function parseObject(frame: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(frame);
    return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : null;
  } catch {
    return null;
  }
}

function isKey<Table extends object>(table: Table, key: unknown): key is keyof Table {
  return typeof key === 'string' && Object.hasOwn(table, key);
}
