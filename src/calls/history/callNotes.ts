import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { isConferenceUri, isPhoneNumber } from '../../foundation/addresses';
import { rowsOf } from '../../foundation/database';
import { timestampedLog } from '../../foundation/log';
import { writtenText } from '../../foundation/outsideInput';
import type { Row } from '../../platform/database';
import { phone } from '../../platform/phone';
import { clockTime } from '../callTexts';
import { formatCallDuration, withServerDuration } from './callDurations';
import { isCallForgotten } from './deletedCalls';
import type { ServerHistoryEntry } from './serverHistoryRules';

const SAME_CALL_S = 90;

/** By which the server's records of a call are found. */
export interface CallReference {
  callid: string;
  fromtag: string;
  totag: string;
  proxyIP: string;
}

export interface CallMetadata {
  trace?: CallReference;
  qos?: CallReference & { uri: string };
  /** What this phone, or the one that took the call, knows of it. */
  cdr?: Record<string, unknown>;
}

interface StoredNote {
  id: string;
  text: string;
  metadata: CallMetadata;
}

export interface CallNote {
  peer: string;
  text: string;
  direction: 'incoming' | 'outgoing';
  /** Conferences have none. */
  callId: string | null;
  at?: Date | null;
  metadata?: CallMetadata | null;
  /** False for a line that counts as a message. */
  system?: boolean;
  /** Others know more of the call than a note that is there already. Without this, such a note stays as it reads. */
  rewrite?(text: string): string;
}

/** The same on all devices of the user: whoever copies messages from one to another gets no second note. */
const noteId = (account: string, callId: string): string =>
  phone.crypto.sha256(`${account.toLowerCase()} ${callId}`).slice(0, 32);

/** Each call has one note, whoever tells of it first: this phone, another one, or the server. */
export const callNotes = operations({
  /** Answers whether the note is new. */
  _saveCallNote(given: CallNote): Promise<boolean> {
    const note = { ...given, peer: this._callPeer(given.peer) };
    const { callId } = note;
    const session = this._session;
    return this._callNoteTurns.take(callId ?? '', async () => {
      const { accountId: account } = this.state;
      if (!session.lasts || !account) return false;
      const stored = callId ? await findCallNote(this, callId) : null;
      if (stored) {
        await completeCallNote(this, stored, note);
        return false;
      }
      const forms = [note.peer, ...this._phoneNumberVariants(note.peer)];
      if (callId && (await isCallForgotten(account, callId, forms, note.at ?? null))) return false;
      if (!session.lasts) return false;
      const { at = null, direction, metadata = null, peer, system = true, text } = note;
      let id = callId ? noteId(account, callId) : phone.crypto.uuid();
      while (await this._isStored(id)) id = noteId(account, id); // whoever calls knows it, and may have used it for a text
      await this.saveSystemMessage(peer, text, direction, { id, system, metadata: { ...metadata }, callId, date: at });
      return true;
    });
  },

  /** Answers the calls whose note is new on this phone. */
  async saveCallSystemMessages(entries: readonly ServerHistoryEntry[]): Promise<Set<string>> {
    const fresh = new Set<string>();
    const session = this._session;
    for (const entry of entries) {
      if (!session.lasts) break;
      try {
        if (await noteServerCall(this, entry)) fresh.add(entry.sessionId);
      } catch (error) {
        timestampedLog('[trace]', entry.sessionId, 'is not noted:', error);
      }
    }
    return fresh;
  },

  _enrichInMemoryCallMessage(
    address: string,
    callId: string,
    metadata: CallMetadata,
    text: string | null = null,
    id: string | null = null,
  ): void {
    const peer = isPhoneNumber(address) ? address.replace(/@.*/, '') : address;
    if (!this._isOpenChat(peer)) return;
    const shown = this.state.contactMessages.findLast((message) => message._id === id || message.callId === callId);
    if (!shown) return;
    this._patchContactMessage(shown._id, {
      ...shown,
      callId,
      metadata: { ...shown.metadata, ...metadata },
      text: text || shown.text,
    });
  },
});

export const kinds = { incoming: 'Incoming call', outgoing: 'Outgoing call' } as const;

/** For a call that this phone learns of from others. */
export function noteText(startedAt: Date | null, what: string, seconds: number): string {
  const duration = formatCallDuration(seconds);
  return `${startedAt ? `${clockTime(startedAt)} - ` : ''}${what}${duration && ` (${duration})`}`;
}

/** Ids and tags come as texts or numbers. */
export const referenceOf = (
  callid: string,
  tags: { fromTag?: unknown; toTag?: unknown; proxyIP?: unknown },
): CallReference => ({
  callid,
  fromtag: writtenText(tags.fromTag),
  totag: writtenText(tags.toTag),
  proxyIP: writtenText(tags.proxyIP),
});

function referencesOf(entry: ServerHistoryEntry, hasReports: boolean): CallMetadata {
  const trace = referenceOf(entry.sessionId, entry);
  const { callid, ...tags } = trace;
  return { trace, ...(hasReports && { qos: { callid, uri: entry.uri, ...tags } }) };
}

function noteIn(row: Row | undefined): StoredNote | null {
  if (!row) return null;
  let metadata: CallMetadata = {};
  try {
    metadata = { ...(JSON.parse(String(row['metadata'])) as CallMetadata) };
  } catch {
    // written without
  }
  return { id: String(row['msg_id']), text: String(row['content'] ?? ''), metadata };
}

async function findCallNote(root: Nuvra, callId: string): Promise<StoredNote | null> {
  const found = await root.ExecuteQuery(
    'select msg_id, content, metadata from messages where account = ? and call_id = ? limit 1',
    [root.state.accountId, callId],
  );
  return noteIn(rowsOf(found)[0]);
}

async function completeCallNote(
  root: Nuvra,
  stored: StoredNote,
  { callId, metadata, peer, rewrite }: CallNote,
): Promise<void> {
  const { cdr } = stored.metadata;
  const told = { ...metadata };
  const after = rewrite
    ? { text: rewrite(stored.text), metadata: { ...told, ...(cdr && !told.cdr && { cdr }) } }
    : { text: stored.text, metadata: { ...told, ...stored.metadata } };
  await writeCallNote(root, stored, callId!, peer, after);
}

async function writeCallNote(
  root: Nuvra,
  stored: StoredNote,
  callId: string,
  peer: string,
  after: Omit<StoredNote, 'id'>,
): Promise<void> {
  const metadata = JSON.stringify(after.metadata);
  if (after.text === stored.text && metadata === JSON.stringify(stored.metadata)) return;
  await root.ExecuteQuery(
    'update messages set content = ?, metadata = ?, call_id = ? where account = ? and msg_id = ?',
    [after.text, metadata, callId, root.state.accountId, stored.id],
  );
  root._enrichInMemoryCallMessage(peer, callId, after.metadata, after.text, stored.id);
}

async function noteServerCall(root: Nuvra, entry: ServerHistoryEntry): Promise<boolean> {
  const { direction, duration, remoteParty, sessionId: callId, startedAt, uri: peer } = entry;
  if (!callId || isConferenceUri(remoteParty, root.state.defaultConferenceDomain)) return false;
  if (!root.lookupContact(peer)) return false;
  const metadata = referencesOf(entry, root.state.qosServerUrl !== '');
  if (startedAt && !(await findCallNote(root, callId))) await adoptCallNote(root, entry, startedAt, metadata);
  const isMissed = direction === 'incoming' && !duration && !root._wasDeclinedNotMissed(callId);
  return root._saveCallNote({
    peer,
    callId,
    direction,
    at: startedAt,
    text: noteText(startedAt, isMissed ? 'Missed call' : kinds[direction], isMissed ? 0 : duration),
    metadata,
    rewrite: (text) => withServerDuration(text, duration),
  });
}

/** A note without Call-ID is that of this call when it stands at the same time. */
async function adoptCallNote(
  root: Nuvra,
  entry: ServerHistoryEntry,
  startedAt: Date,
  metadata: CallMetadata,
): Promise<void> {
  const { direction, duration, sessionId, uri: peer } = entry;
  const at = Math.floor(startedAt.getTime() / 1000);
  const found = await root.ExecuteQuery(
    `select msg_id, content, metadata from messages
     where account = ?1 and unix_timestamp between ?2 - ${SAME_CALL_S} and ?2 + ${SAME_CALL_S} and system = 1
       and ifnull(call_id, '') = '' and direction = ?3 and (from_uri = ?4 or to_uri = ?4)
       and content like '%call ended%'
     order by abs(unix_timestamp - ?2) limit 1`,
    [root.state.accountId, at, direction, peer],
  );
  const stored = noteIn(rowsOf(found)[0]);
  if (!stored) return;
  await writeCallNote(root, stored, sessionId, peer, { text: withServerDuration(stored.text, duration), metadata });
}
