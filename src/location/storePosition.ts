import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { LOCATION_MESSAGE_EXPIRY_SECONDS } from '../foundation/constants';
import { LOCATION } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { dateOrNow, rowTimes } from '../messaging/messageRows';
import type { JournalEntry, Message } from '../nuvrartc/types';
import type { Value } from '../platform/database';
import { clockTime } from './clockTime';
import { type LocationEnvelope, messageLocationEnvelope } from './locationEnvelope';
import { locationRelatedAction, locationStoredMetadata, positionText, type SharedPosition } from './locationRecords';
import type { LocationPayload } from './payload';

/** In which of its sessions a message counts. */
const sessionIn = ({ meeting_session_id, messageId, sessionId }: LocationEnvelope, id: string): string =>
  sessionId ?? messageId ?? meeting_session_id ?? id;

const isUpdate = ({ action }: LocationEnvelope): boolean => action === 'location_update' || action === 'meeting_update';

interface Incoming {
  message: Message | JournalEntry;
  envelope: LocationEnvelope;
  session: string;
  peer: string;
  /** It comes now, and not by the journal, which tells what has happened meanwhile. */
  isLive: boolean;
}

/** What others tell about places, live or by the journal. */
export const storingPositions = operations({
  async saveIncomingLocation(message: Message): Promise<void> {
    if (!(await takeLocation(this, message, true))) return;
    if (message.dispositionNotification.includes('positive-delivery'))
      void this.sendDispositionNotification(message, 'delivered');
  },

  /** Answers whether the conversation has changed. Signals leave no row, so the journal brings them again and again. */
  async _storeJournalLocation(entry: JournalEntry): Promise<boolean> {
    return takeLocation(this, entry, false);
  },

  /** Answers whether there was a row to move. */
  async _moveMeetingRow(
    session: string,
    direction: 'incoming' | 'outgoing',
    changes: Record<string, Value>,
  ): Promise<boolean> {
    const assignments = Object.keys(changes).map((column) => `${column} = ?`);
    const { rowsAffected } = await this.ExecuteQuery(
      `update messages set ${assignments.join(', ')}
       where account = ? and related_msg_id = ? and related_action = 'meeting_update' and direction = ?`,
      [...Object.values(changes), this.state.accountId, session, direction],
    );
    return rowsAffected > 0;
  },

  /** Before anything else of a page is applied: nobody is asked to a meeting that is over by the end of it. */
  _endJournalMeetings(entries: JournalEntry[]): void {
    for (const entry of entries) {
      const envelope = messageLocationEnvelope(entry);
      if (envelope?.action !== 'meeting_end' && envelope?.action !== 'meeting_reject') continue;
      const peer = this._isOwnAddress(entry.sender.uri) ? entry.receiver : entry.sender.uri;
      this._locationEngine.endingMeetings.add(`${sessionIn(envelope, entry.id)} ${peer.toLowerCase()}`);
    }
  },
});

function refused({ id }: Message | JournalEntry, why: string): false {
  timestampedLog('[location]', id, 'is dropped:', why);
  return false;
}

/** False for what says nothing new, and for what isn't its sender's business. */
async function takeLocation(root: Nuvra, message: Message | JournalEntry, isLive: boolean): Promise<boolean> {
  const envelope = messageLocationEnvelope(message);
  const peer = message.sender.uri;
  if (!envelope || !peer.includes('@')) return refused(message, 'it can not be read');
  const incoming = { message, envelope, session: sessionIn(envelope, message.id), peer, isLive };
  const { action, value } = envelope;
  if (!(await mayTell(root, incoming))) return refused(message, `${action} from ${peer} is not theirs to say, or late`);
  if (action === 'location_stop') return takeStop(root, incoming);
  if (value === undefined || action === 'meeting_end' || action === 'meeting_reject') {
    takeSignal(root, incoming);
    return true;
  }
  return takePosition(root, incoming);
}

/** A session belongs to one contact: whoever else knows its id can't change anything. */
async function mayTell(root: Nuvra, { envelope, peer, session }: Incoming): Promise<boolean> {
  const { action, role, value } = envelope;
  const { handshakes } = root._locationEngine;
  const track = await root._trackOf(session);
  if (track && !root._isSamePerson(track.uri, peer)) return false;
  if (action === 'location_stop') return !track?.isOwn && !track?.end;
  if (action === 'meeting_accept' || action === 'meeting_reject') return track?.isOwn === true && !track.end;
  if (value === undefined) return true;
  const isOver = track?.end || handshakes.endedMeetingSessionIds.has(session);
  // Only whom the user has asked can be on their way as invited.
  return !isOver && (track?.isOwn ? track.isMeeting : role !== 'invited');
}

async function takeStop(root: Nuvra, { envelope, message, peer, session }: Incoming): Promise<boolean> {
  const { reason } = envelope;
  const ended = { uri: peer, session, reason, endedAt: message.timestamp, isOwn: false };
  if (!(await root._endLocationTrack(ended))) return false;
  const name = root.lookupContact(peer)?.name || peer;
  const at = `at ${clockTime(message.timestamp)}`;
  const lines: Record<string, string> = {
    returned: '',
    expired: `📍 ${name}'s location sharing expired ${at}`,
    meet_end: `📍 Meet-up with ${name} ended ${at}`,
  };
  const line = lines[reason ?? ''] ?? `📍 ${name} stopped sharing live location ${at}`;
  const note = { id: `${session}:ended`, relatedMsgId: session, date: message.timestamp };
  // The journal brings the end once more, under an id that no row has had.
  const isDeleted = await root._removedAmong(root.state.accountId, 'deleted', [note.id]);
  if (line && !isDeleted(note.id, peer)) await root.saveSystemMessage(peer, line, 'incoming', note);
  return true;
}

function takeSignal(root: Nuvra, { envelope, message, peer, session }: Incoming): void {
  const { value: _, ...told } = envelope;
  const payload: LocationPayload = { ...told, messageId: session, uri: peer };
  payload.timestamp ??= message.timestamp;
  const wantsDisplay = message.dispositionNotification.includes('display');
  root.handleLocationPayload(peer, payload, { imdn: { id: message.id, timestamp: message.timestamp, wantsDisplay } });
}

async function takePosition(root: Nuvra, incoming: Incoming): Promise<boolean> {
  const { envelope, isLive, message, peer, session } = incoming;
  const keys = await root._keysOnceKnown();
  const position = keys?.private ? await root._openPosition(envelope.value!, root.state.accountId, keys.private) : null;
  const { action, value: _, ...told } = envelope;
  const payload: LocationPayload = {
    ...told,
    action: 'location',
    messageId: session,
    isUpdate: isUpdate(envelope),
    timestamp: envelope.timestamp ?? message.timestamp,
    uri: peer,
    author: peer,
    ...(action === 'location_once' && { one_shot: true }),
    ...position,
  };
  if (!(await storePosition(root, incoming, payload, position))) return false;
  const isMeeting = Boolean(payload.role ?? payload.meeting_request);
  const { tracks } = root._locationEngine;
  if (!tracks.has(session)) tracks.set(session, { uri: peer, isOwn: false, isMeeting, end: null });
  if (isLive) noteInContacts(root, incoming);
  if (!position) return true;
  root.handleLocationPayload(peer, payload, { isLive });
  if (!payload.isUpdate && !payload.one_shot && !isMeeting) await noteStart(root, peer, session, payload.timestamp);
  if (isLive && !payload.isUpdate && root._isOpenChat(peer)) void root.confirmRead(peer, 'incoming_location');
  return true;
}

/** One row for each position, but a meeting keeps only the last one of each side. False when it was here already. */
async function storePosition(
  root: Nuvra,
  { envelope, message, peer, session }: Incoming,
  payload: LocationPayload,
  position: SharedPosition | null,
): Promise<boolean> {
  const { accountId: account } = root.state;
  const action = envelope.action === 'location' ? locationRelatedAction(payload) : envelope.action;
  const armour = envelope.value!;
  const content = position ? positionText(position) : armour;
  const changing = { content, encrypted: position ? 2 : 1, ...rowTimes(message.timestamp) };
  if (action === 'meeting_update' && (await root._moveMeetingRow(session, 'incoming', changing))) return true;
  const outcome = await root._insertMessageRow({
    ...changing,
    account,
    msg_id: message.id,
    content_type: LOCATION,
    content_encrypted: position ? armour : null,
    metadata: JSON.stringify(locationStoredMetadata(payload)),
    from_uri: peer,
    to_uri: account,
    direction: 'incoming',
    received: 1,
    disposition_notification: message.dispositionNotification.join(','),
    related_action: action,
    related_msg_id: session,
    expire: Math.floor(Date.now() / 1000) + LOCATION_MESSAGE_EXPIRY_SECONDS,
    category: root._classifyMessageCategory(LOCATION, null, action),
  });
  return outcome === 'stored';
}

/** Once for each share, also when the journal brings it after a restart. It stands right above the bubble. */
async function noteStart(
  root: Nuvra,
  peer: string,
  session: string,
  startedAt: LocationPayload['timestamp'],
): Promise<void> {
  const at = dateOrNow(startedAt);
  const name = root.lookupContact(peer)?.name || peer;
  await root.saveSystemMessage(peer, `📍 ${name} started sharing live location at ${clockTime(at)}`, 'incoming', {
    id: `${session}:started`,
    relatedMsgId: session,
    date: at.getTime() - 1,
  });
}

/** A share moves its conversation to the top of the list when it begins; its later positions change nothing there. */
function noteInContacts(root: Nuvra, { envelope, message, peer }: Incoming): void {
  const { id, sender, timestamp } = message;
  const isSeen = root.state.appState === 'active' && root._isOpenChat(peer);
  // Once a request is accepted, the requester's phone tells by itself where it set off.
  const isAutomatic = envelope.action === 'meeting_start' && envelope.role === 'inviter';
  const changes = (contact: Contact): Partial<Contact> => {
    const isNews = !isUpdate(envelope) && !isAutomatic;
    return {
      ...(!contact.name && sender.displayName && { name: sender.displayName }),
      ...(!contact.tags.includes('messages') && { tags: [...contact.tags, 'messages'] }),
      ...(isNews && timestamp > contact.timestamp && { timestamp, direction: 'incoming' }),
      ...(isNews && !isSeen && !contact.unread.includes(id) && { unread: [...contact.unread, id] }),
    };
  };
  const known = root.lookupContacts(peer);
  for (const contact of known)
    if (Object.keys(changes(contact)).length > 0)
      void root.changeContact(contact.id, changes, 'saveIncomingLocationSharing');
  if (known.length > 0) return;
  const stranger = root.newContact(peer, sender.displayName || null, { src: 'location' });
  if (!stranger) return;
  root.contactIndex.expect(stranger);
  void root.saveNuvraContact(peer, { ...stranger, ...changes(stranger) }, 'saveIncomingLocationSharing');
}
