import { address, flag, list, nullable, number, optional, record, type Shape, type Shaped, text, time } from './shapes';

/**
 * What clients and server say to each other about conference rooms. `session` is the conference id: the client's own name
 * for its stay in a room, which also stands for that client wherever the room names people. Only a feed's candidates and
 * its update go under the feed's id.
 */

const nothing = record({});
export const person = record({ uri: address, display_name: text });

/** A way to reach a connection, as its own side found it. */
export const candidate = record({
  candidate: text,
  sdpMid: optional(text),
  sdpMLineIndex: optional(number),
  usernameFragment: optional(text),
});

/** Null says that the radio is idle again, a missing status says nothing. */
const radioStatus = record({
  state: text,
  by: optional(text),
  timeout: optional(number),
  reason: optional(text),
});
const statedRadio: Shape<Shaped<typeof radioStatus> | null | undefined> = (value, name) =>
  value === undefined ? undefined : nullable(radioStatus)(value, name);

const publisher = record({
  id: text,
  uri: address,
  display_name: text,
  type: optional(text),
  muted: optional(flag),
  radio_ptt: statedRadio,
});

const sharedFile = record({ filename: text, filesize: number, uploader: person, session: text });

/** Each is answered at once; what takes time follows as an event. */
const asked = <Arguments>(request: Shape<Arguments>): { request: Shape<Arguments>; answer: typeof nothing } => ({
  request,
  answer: nothing,
});
const stay = { account: address, session: text };

export const roomExchanges = {
  /** `sdp` offers what the client publishes. */
  'videoroom-join': asked(record({ ...stay, uri: address, sdp: text, audio: flag, video: flag })),
  /** One candidate, or none when there are no more. */
  'videoroom-session-trickle': asked(record({ ...stay, candidates: list(candidate) })),
  'videoroom-configure': asked(record({ ...stay, active_participants: list(text) })),
  'videoroom-leave': asked(record(stay)),
  'videoroom-message': asked(record({ ...stay, message_id: text, content: text, content_type: text })),
  'videoroom-composing-indication': asked(record({ ...stay, state: text })),
  'videoroom-invite': asked(record({ ...stay, participants: list(text) })),
  /** Takes addresses and publisher ids. */
  'videoroom-remove': asked(record({ ...stay, participants: list(text) })),
  'videoroom-mute-audio-participants': asked(record(stay)),
  'videoroom-mute-participant': asked(record({ ...stay, participant_id: text, muted: flag })),
  /** `session_id` names somebody else's hand. */
  'videoroom-toggle-hand': asked(record({ ...stay, session_id: optional(text) })),
  'videoroom-feed-attach': asked(record({ ...stay, publisher: text, feed: text })),
  'videoroom-feed-answer': asked(record({ ...stay, feed: text, sdp: text })),
  'videoroom-feed-detach': asked(record({ ...stay, feed: text })),
  'videoroom-session-update': asked(record({ ...stay, options: record({ video: flag }) })),
};

/** Counted within a stay, from 1: after a lost connection some come twice. */
const told = { ...stay, count: number };

export const roomEvents = {
  /** "accepted" comes with the answer to the join, "terminated" with a reason. */
  'session-state': record({
    ...told,
    state: text,
    sdp: optional(text),
    audio: optional(flag),
    video: optional(flag),
    /** How many seconds the conference has lasted already. */
    duration: optional(number),
    reason: optional(text),
  }),
  'initial-publishers': record({ ...told, publishers: list(publisher) }),
  'publishers-joined': record({ ...told, publishers: list(publisher) }),
  'publisher-updated': record({ ...told, publisher: text, muted: optional(flag), radio_ptt: statedRadio }),
  'publishers-left': record({ ...told, publishers: list(text) }),
  /** `sdp` offers what the publisher sends. */
  'feed-attached': record({ ...told, feed: text, sdp: text }),
  'feed-established': record({ ...told, feed: text }),
  /** The originator "videoroom" is the room itself. */
  configure: record({ ...told, originator: text, active_participants: list(text) }),
  'file-sharing': record({ ...told, files: list(sharedFile) }),
  message: record({
    ...told,
    message_id: text,
    content: text,
    content_type: text,
    sender: person,
    timestamp: time,
    type: text,
    disposition_notification: optional(list(text)),
    metadata: optional(text),
  }),
  'message-delivery': record({ ...told, message_id: text, delivered: flag }),
  'composing-indication': record({ ...told, sender: person, state: text, refresh: optional(number) }),
  'mute-audio': record({ ...told, originator: text }),
  'mute-request': record({ ...told, originator: optional(text), muted: flag }),
  'raised-hands': record({ ...told, raised_hands: list(text) }),
  'conference-audio-levels': record({
    ...told,
    levels: optional(list(record({ participant_id: optional(text), rx_peak: optional(number), rx: optional(number) }))),
  }),
  'invite-status': record({ ...told, participant: text, state: text, code: number, reason: text }),
};

export type PublisherRecord = Shaped<typeof publisher>;
export type RadioPttStatus = Shaped<typeof radioStatus>;
export type SharedFileRecord = Shaped<typeof sharedFile>;
export type RoomRequestKind = keyof typeof roomExchanges;
export type RoomEventName = keyof typeof roomEvents;
export type WireCandidate = Shaped<typeof candidate>;
