import { isSameAddress } from '../contacts/conversationRows';
import { operations } from '../core/operations';
import { LOCATION_MESSAGE_EXPIRY_SECONDS } from '../foundation/constants';
import { LOCATION } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { dateOrNow, rowTimes } from '../messaging/messageRows';
import type { Row } from '../platform/database';
import { jsonObject } from './locationEnvelope';
import type { MeetOutcome } from './payload';

export interface TrackEnd {
  reason: string;
  /** Milliseconds since 1970. */
  endedAt: number;
  outcome?: MeetOutcome;
}

/** The positions of one session, however they came here. It belongs to one contact. */
export interface Track {
  uri: string;
  /** The user has begun it. */
  isOwn: boolean;
  isMeeting: boolean;
  end: TrackEnd | null;
}

const meetingActions = new Set<unknown>(['meeting_request', 'meeting_start', 'meeting_update']);

/**
 * Its first message and its end, each of which the index finds at once. Peers choose the ids of sessions: one that is a
 * message's already belongs to whom that was exchanged with.
 */
const FIRST_AND_END = `select * from (
    select direction, from_uri, to_uri, related_action, metadata, unix_timestamp from messages
    where account = ?1 and related_msg_id = ?2 and content_type = '${LOCATION}' and related_action <> 'location_stop'
    order by rowid limit 1)
  union all select * from (
    select direction, from_uri, to_uri, related_action, metadata, unix_timestamp from messages
    where account = ?1 and msg_id = ?2 || ':stop')
  union all select direction, from_uri, to_uri, related_action, metadata, unix_timestamp from messages
    where account = ?1 and msg_id = ?2 and content_type <> '${LOCATION}'`;

export function endIn({ metadata, unix_timestamp }: Row): TrackEnd {
  const { endedAt, meetOutcome, reason } = jsonObject(metadata) ?? {};
  return {
    reason: typeof reason === 'string' ? reason : 'ended',
    endedAt: typeof endedAt === 'number' ? endedAt : Number(unix_timestamp) * 1000,
    ...(typeof meetOutcome === 'string' && { outcome: meetOutcome as MeetOutcome }),
  };
}

export interface EndOfTrack {
  uri: string;
  session: string;
  reason?: string | undefined;
  endedAt?: Date | number | string | null;
  isOwn: boolean;
  outcome?: MeetOutcome;
}

/** Whose tracks are whose, and which are over. */
export const trackEnds = operations({
  /** Null for a session that this phone has never heard of. */
  async _trackOf(session: string): Promise<Track | null> {
    const { tracks } = this._locationEngine;
    const known = tracks.get(session);
    if (known) return known;
    const rows = rowsOf(await this.ExecuteQuery(FIRST_AND_END, [this.state.accountId, session]));
    const [first] = rows;
    if (!first) return null;
    const isOwn = first['direction'] === 'outgoing';
    const end = rows.find(({ related_action }) => related_action === 'location_stop');
    const track: Track = {
      uri: String(isOwn ? first['to_uri'] : first['from_uri']),
      isOwn,
      isMeeting: meetingActions.has(first['related_action']),
      end: end ? endIn(end) : null,
    };
    tracks.set(session, track);
    return track;
  },

  _isSamePerson(one: string, other: string): boolean {
    const plain = this._chatAddress(other);
    return this._addressesOf(one).some((address) => isSameAddress(this._canonicalPeerUri(address), plain));
  },

  /** Once: the first end stays. Answers whether this was it. */
  async _endLocationTrack({ endedAt, isOwn, outcome, reason = 'ended', session, uri }: EndOfTrack): Promise<boolean> {
    const { accountId: account } = this.state;
    const engine = this._locationEngine;
    const track = (await this._trackOf(session)) ?? { uri, isOwn, isMeeting: outcome !== undefined, end: null };
    engine.incoming.remove(session);
    engine._clearRemoteShare(session);
    if (track.end || !account) return false;
    const at = dateOrNow(endedAt);
    track.end = { reason, endedAt: at.getTime(), ...(outcome && { outcome }) };
    engine.tracks.set(session, track);
    const times = rowTimes(at);
    const ended = {
      ended: true,
      reason,
      sessionId: session,
      endedAt: at.getTime(),
      ...(outcome && { meetOutcome: outcome }),
    };
    await this._insertMessageRow({
      account,
      msg_id: `${session}:stop`, // never the session's own id: its first position has that
      ...times,
      encrypted: 0,
      content: '',
      content_type: LOCATION,
      metadata: JSON.stringify(ended),
      from_uri: isOwn ? account : uri,
      to_uri: isOwn ? uri : account,
      direction: isOwn ? 'outgoing' : 'incoming',
      received: isOwn ? 0 : 2,
      pending: 0,
      related_action: 'location_stop',
      related_msg_id: session,
      expire: times.unix_timestamp + LOCATION_MESSAGE_EXPIRY_SECONDS,
    });
    timestampedLog('[location] ended:', session, reason, outcome ?? '');
    this._freezeTrack(session, track.end);
    return true;
  },

  async hasStoredLocationStop(session: string): Promise<boolean> {
    return Boolean((await this._trackOf(session))?.end);
  },
});
