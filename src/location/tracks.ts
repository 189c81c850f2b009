import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { chunkArray } from '../foundation/chunkArray';
import { LOCATION } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { Coordinates } from '../foundation/mapLinks';
import { isSealed } from '../foundation/messageBody';
import { dateOrNow } from '../messaging/messageRows';
import type { Row } from '../platform/database';
import { haversineMeters, isPlace } from './geoUtils';
import { locationOfRow, positionText, readPosition, type SharedPosition } from './locationRecords';
import type { LocationPayload } from './payload';
import { endIn, type TrackEnd } from './trackEnd';

/** After so many, others get their turn. */
const READ_AT_ONCE = 500;
const OPENED_AT_ONCE = 16;

/** A cross join looks each session up, instead of reading all of the account. */
const TRACKS = `select msg_id, related_msg_id, related_action, content, encrypted, metadata, direction, from_uri, to_uri,
    timestamp, unix_timestamp
  from json_each(?1) as ids cross join messages on account = ?2 and related_msg_id = ids.value
  where content_type = '${LOCATION}' and related_action <> 'location_once' and ifnull(deleted, 0) = 0
  order by unix_timestamp, timestamp, messages.rowid`;
const ENDS = `select related_msg_id, metadata, unix_timestamp from json_each(?1) as ids
  cross join messages on account = ?2 and msg_id = ids.value || ':stop'`;
const KEEP_OPENED = `update messages set content_encrypted = content, content = ?, encrypted = 2
  where account = ? and msg_id = ? and encrypted = 1`;

/** Where the people of the open chat have been. */
export const tracks = operations({
  /** A share that has just begun gets its place in the open chat. */
  _injectLocationBubble(uri: string, payload: LocationPayload, id: string): void {
    const { handshakes } = this._locationEngine;
    if (!isPlace(payload.value) || payload.isUpdate || handshakes._deletedLocationBubbleIds.has(id)) return;
    const isOwn = payload.author === this.state.accountId;
    if (this._appendContactMessage(uri, locationBubble(uri, payload, id, isOwn)) && isOwn)
      this.setState(({ chatScrollTrigger }) => ({ chatScrollTrigger: chatScrollTrigger + 1 }));
  },

  /** The open chat's alone: the others are read when they open. */
  updateLocationFromRemote(uri: string, session: string, record: LocationPayload): void {
    if (!isPlace(record.value) || !this._isOpenChat(uri)) return;
    const end = this._locationEngine.tracks.get(session)?.end;
    this.setState(({ locationData }) => {
      const track = Object.hasOwn(locationData, session) ? locationData[session]! : [];
      return {
        locationData: {
          ...locationData,
          [session]: [...track, besideOther(track, end ? frozen(record, end) : record)],
        },
      };
    });
  },

  _freezeTrack(session: string, end: TrackEnd): void {
    this.setState(({ locationData }) =>
      Object.hasOwn(locationData, session)
        ? { locationData: { ...locationData, [session]: locationData[session]!.map((record) => frozen(record, end)) } }
        : null,
    );
    const shown = this._shownMessage(session);
    if (shown) this._patchContactMessage(session, { ...shown, metadata: frozen(shown.metadata, end) });
  },

  _setLocalOwnerCoordsForBubble(id: string, { latitude, longitude }: Coordinates, radiusMeters: number | null): void {
    this.setState(({ localOwnerCoordsByMid }) => ({
      localOwnerCoordsByMid: {
        ...localOwnerCoordsByMid,
        [id]: { latitude, longitude, radiusMeters: radiusMeters || null },
      },
    }));
  },

  /** Whole, and once the chat is drawn: a long track takes its time. */
  async _loadTracks(messages: readonly ChatMessage[]): Promise<void> {
    const { accountId: account, selectedContact } = this.state;
    const session = this._session;
    const ids = messages.filter(({ contentType, metadata }) => contentType === LOCATION && !metadata['one_shot']);
    if (ids.length === 0) return;
    await this._yieldToEventLoop();
    try {
      const result = await this.ExecuteQuery(TRACKS, [JSON.stringify(ids.map(({ _id }) => _id)), account]);
      const rows = rowsOf(result);
      await openPositions(this, account, rows);
      const ends = new Map<string, TrackEnd>();
      for (const row of rows)
        if (row['related_action'] === 'location_stop') ends.set(String(row['related_msg_id']), endIn(row));
      const loaded = new Map<string, LocationPayload[]>();
      for (const some of chunkArray(rows, READ_AT_ONCE)) {
        for (const row of some) addRow(loaded, row, account);
        await this._yieldToEventLoop();
      }
      if (this.state.selectedContact?.uri !== selectedContact?.uri || !session.lasts) return;
      showTracks(this, loaded, ends);
      for (const [session, track] of loaded) if (!ends.has(session)) this._mirrorStampFromTrack(track);
    } catch (error) {
      timestampedLog('[location] the tracks of the chat were not read:', (error as Error).message);
    }
  },

  /** Null when it is for none of the account's keys, or says no place. */
  async _openPosition(armour: string, account: string, privateKey: string): Promise<SharedPosition | null> {
    try {
      return readPosition(await this._openText(armour, account, privateKey));
    } catch (error) {
      timestampedLog('[location] a position stays closed:', (error as Error).message);
      return null;
    }
  },

  /** As bubbles, of which each session has one. A position that nobody can read yet has none. */
  async _locationBubbles(rows: Row[]): Promise<ChatMessage[]> {
    const { accountId: account } = this.state;
    if (rows.length === 0) return [];
    await openPositions(this, account, rows);
    const found = await this.ExecuteQuery(ENDS, [JSON.stringify(rows.map(({ msg_id }) => msg_id)), account]);
    const ends = new Map(rowsOf(found).map((row) => [String(row['related_msg_id']), endIn(row)]));
    return rows.flatMap((row) => {
      const position = readPosition(String(row['content'] ?? ''));
      const isOwn = row['direction'] === 'outgoing';
      const uri = String(isOwn ? row['to_uri'] : row['from_uri']);
      if (!position) return [];
      const id = String(row['msg_id']);
      const payload = locationOfRow(row, position, isOwn ? account : uri);
      const end = ends.get(id);
      const bubble = locationBubble(uri, end ? frozen(payload, end) : payload, id, isOwn);
      return [
        {
          ...bubble,
          pending: row['pending'] === 1,
          sent: !isOwn || row['sent'] === 1,
          received: row['received'] === 1,
          pinned: row['pinned'] === 1,
        },
      ];
    });
  },
});

function locationBubble(uri: string, payload: LocationPayload, _id: string, isOwn: boolean): ChatMessage {
  const createdAt = dateOrNow(payload.timestamp);
  return {
    _id,
    key: _id,
    createdAt,
    contentType: LOCATION,
    metadata: payload as unknown as ChatMessage['metadata'],
    text: String(createdAt.getTime()),
    direction: isOwn ? 'outgoing' : 'incoming',
    user: isOwn ? {} : { _id: uri, name: uri },
    pending: isOwn,
    sent: !isOwn,
    received: false,
  };
}

function addRow(tracks: Map<string, LocationPayload[]>, row: Row, account: string): void {
  const position = row['related_action'] === 'location_stop' ? null : readPosition(String(row['content'] ?? ''));
  if (!position) return;
  const session = String(row['related_msg_id']);
  const author = row['direction'] === 'outgoing' ? account : String(row['from_uri']);
  const track = tracks.get(session) ?? [];
  track.push(besideOther(track, locationOfRow(row, position, author)));
  tracks.set(session, track);
}

/** In a meeting, each position also says where the other side was. */
function besideOther(track: readonly LocationPayload[], record: LocationPayload): LocationPayload {
  if (!record.role && !record.meeting_request) return record;
  const other = track.findLast(({ author, privacyDeferred }) => author !== record.author && !privacyDeferred)?.value;
  if (!other) return record;
  return { ...record, peerCoords: other, distanceMeters: haversineMeters(record.value, other) };
}

const timeOf = (record: LocationPayload | undefined): number => new Date(record?.timestamp ?? 0).getTime();

const frozen = <Record extends object>(record: Record, { endedAt, outcome, reason }: TrackEnd): Record => ({
  ...record,
  ended: true,
  endedReason: reason,
  endedAt,
  ...(outcome && { meetOutcome: outcome }),
});

/** What came while they were read is newer than all of them. */
function showTracks(
  root: Nuvra,
  loaded: ReadonlyMap<string, LocationPayload[]>,
  ends: ReadonlyMap<string, TrackEnd>,
): void {
  const { tracks } = root._locationEngine;
  root.setState(({ locationData }) => {
    const read = [...loaded].map(([session, track]) => {
      const last = timeOf(track.at(-1));
      const live = Object.hasOwn(locationData, session) ? locationData[session]! : [];
      const whole = [...track, ...live.filter((record) => timeOf(record) > last)];
      const end = tracks.get(session)?.end ?? ends.get(session); // it may have ended just now
      return [session, end ? whole.map((record) => frozen(record, end)) : whole] as const;
    });
    return { locationData: { ...locationData, ...Object.fromEntries(read) } };
  });
}

/** Those that came before the account had its key on this phone. */
async function openPositions(root: Nuvra, account: string, rows: Row[]): Promise<void> {
  const sealed = rows.filter(isSealed);
  const { keys } = root.state; // nobody waits for them: once they are here, the chat is read again
  if (!keys?.private) return;
  for (const some of chunkArray(sealed, OPENED_AT_ONCE)) {
    await Promise.all(
      some.map(async (row) => {
        const position = await root._openPosition(String(row['content']), account, keys.private);
        if (!position) return;
        Object.assign(row, { content: positionText(position), encrypted: 2 });
        await root.ExecuteQuery(KEEP_OPENED, [positionText(position), account, row['msg_id'] ?? '']);
      }),
    );
  }
}
