import { expect, test } from 'vitest';
import { text } from '../../../test/chatOnPhone';
import { LOCATION } from '../../foundation/contentTypes';
import type { LocationPayload } from '../../location/payload';
import { bubbleContent, seenPlaces } from './locationRecord';
import { trailOf } from './locationTrail';
import { placeToOpen } from './mapLinks';

const ALICE = 'alice@alpha.test';
const BOB = 'bob@alpha.test';
const place = (minute: number): { latitude: number; longitude: number } => ({
  latitude: 52 + minute / 100,
  longitude: 4.9,
});

/** On alice's phone: somebody's position in that minute. */
const at = (author: string, minute: number, more: Partial<LocationPayload> = {}): LocationPayload => ({
  action: 'location',
  author,
  uri: BOB,
  messageId: 'm1',
  timestamp: minute * 60_000,
  value: { ...place(minute), timestamp: minute * 60_000 },
  ...more,
});
const asked = { meeting_request: true, role: 'inviter' } as const;
const answered = { role: 'invited' } as const;
/** bob has asked, alice came; hers is the newest position. */
const meeting = [at(BOB, 1, asked), at(ALICE, 2, answered), at(BOB, 3, asked), at(ALICE, 4, answered)];
const incoming = text(1, { contentType: LOCATION, direction: 'incoming', metadata: {} });
const outgoing = { ...incoming, direction: 'outgoing' as const };

test('in a meeting everybody stands where they are, whoever moved last', () => {
  const { record, trail } = bubbleContent({ message: incoming, records: meeting });
  expect(seenPlaces(record, true)).toMatchObject({ owner: place(3), peer: place(4) });
  expect(record).toMatchObject({ startCoords: place(1), peerStartCoords: place(2) });
  expect(trail).toEqual([]);
  const mine = bubbleContent({ message: outgoing, records: meeting });
  expect(seenPlaces(mine.record, false)).toMatchObject({ owner: place(4), peer: place(3) });
});

test.each([
  ['succeeded', place(1), place(2)],
  ['cancelled', place(3), place(4)],
] as const)('after a meeting that has %s, the map shows %j and %j', (meetOutcome, owner, peer) => {
  const records = meeting.map((record): LocationPayload => ({ ...record, ended: true, meetOutcome }));
  const { record } = bubbleContent({ message: incoming, records });
  expect(record).toMatchObject({ value: owner, peerCoords: peer, meetOutcome, ended: true });
  expect(record.startCoords).toBeUndefined();
});

test('who hides their start is nowhere on the other phone, and on their own where they really are', () => {
  const hidden = { ...answered, privacyDeferred: true } as const;
  const records = [at(BOB, 1, asked), at(ALICE, 2, hidden)];
  const own = { ...place(9), radiusMeters: 2000 };
  const hers = bubbleContent({ message: incoming, records, ownPlace: own }).record;
  expect(seenPlaces(hers, true)).toEqual({
    owner: expect.objectContaining(place(1)),
    peer: place(9),
    hidden: { center: place(9), radius: 2000 },
  });
  const his = bubbleContent({ message: outgoing, records: records.map((one) => ({ ...one, uri: ALICE })) }).record;
  expect(seenPlaces(his, false)).toMatchObject({ owner: place(1), peer: null, hidden: null });
  expect(placeToOpen(his)).toMatchObject({ place: place(1), label: 'Shared location' });
  expect(placeToOpen({ value: place(2), privacyDeferred: true })).toBeNull();
});

test('an answer to what the user has asked from another device shows as their own meeting', () => {
  const records = [at(BOB, 3, answered), at(ALICE, 4, asked)];
  const sources = { message: incoming, records, mirrorRole: 'requester' } as const;
  const { message, record } = bubbleContent(sources);
  expect([message.direction, seenPlaces(record, false)]).toMatchObject([
    'outgoing',
    { owner: place(4), peer: place(3) },
  ]);
  // Nothing to exchange yet.
  expect(bubbleContent({ ...sources, records: records.slice(0, 1) }).message.direction).toBe('incoming');
});

test('a way is in the order in which it was walked, and has each point once', () => {
  const sealed = { ...at(BOB, 3), value: 'PGP' } as unknown as LocationPayload;
  const late = at(BOB, 1, { timestamp: 9 * 60_000 });
  const trail = trailOf([at(BOB, 2), at(BOB, 2), sealed, late]);
  expect(trail.map(({ timestamp }) => timestamp / 60_000)).toEqual([1, 2]);
});
