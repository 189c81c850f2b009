import { expect, test } from 'vitest';
import { LOCATION } from '../foundation/contentTypes';
import { messageLocationEnvelope, splitLocationEnvelope } from './locationEnvelope';
import { locationRelatedAction, readPosition } from './locationRecords';
import type { LocationPayload } from './payload';

const ARMOUR = '-----BEGIN PGP MESSAGE-----';
const read = (content: string, metadata: unknown): unknown =>
  messageLocationEnvelope({ content, contentType: LOCATION, metadata });

test('what was sent is read again, with nothing of the position in the open', () => {
  const sent = { action: 'location_start', sessionId: 's1', expires: '2027-01-01T00:00:00.000Z', value: ARMOUR };
  const { content, metadata } = splitLocationEnvelope(JSON.stringify(sent))!;
  expect(content).toBe(ARMOUR);
  expect(metadata).toEqual({ action: 'location_start', sessionId: 's1', expires: sent.expires, version: '2.0' });
  expect(read(content, metadata)).toEqual(sent);
});

test.each([
  ['a signal', '', { action: 'meeting_end', reason: 'ended', version: 2 }, { action: 'meeting_end', reason: 'ended' }],
  [
    'a position beside the body',
    ARMOUR,
    { action: 'location_once', value: 'x', version: '2' },
    { action: 'location_once', value: ARMOUR },
  ],
  [
    'a body that is a record',
    `{"value":"${ARMOUR}"}`,
    { action: 'location_once', version: '2.0' },
    { action: 'location_once', value: ARMOUR },
  ],
  [
    'the older form',
    `{"action":"location_update","value":"${ARMOUR}"}`,
    null,
    { action: 'location_update', value: ARMOUR },
  ],
  [
    'fields of the wrong kind',
    '',
    { action: 'location_stop', sessionId: 7, role: 'boss', version: '2.0' },
    { action: 'location_stop' },
  ],
  ['another action', ARMOUR, { action: 'constructor', version: '2.0' }, null],
  ['no record', 'hello', '[1]', null],
])('%s', (_, content, metadata, expected) => {
  expect(read(content, metadata)).toEqual(expected);
});

test.each<[string, Partial<LocationPayload>]>([
  ['location_start', {}],
  ['location_update', { isUpdate: true, one_shot: true }],
  ['location_once', { one_shot: true }],
  ['meeting_request', { meeting_request: true, role: 'inviter' }],
  ['meeting_start', { role: 'invited' }],
  ['meeting_update', { role: 'invited', isUpdate: true }],
  ['meeting_accept', { action: 'meeting_accept', role: 'invited' }],
])('%s is what travels for %j', (action, payload) => {
  expect(locationRelatedAction({ action: 'location', ...payload })).toBe(action);
});

test.each([
  ['{"latitude":1,"longitude":2,"accuracy":null,"note":"x"}', { value: { latitude: 1, longitude: 2, accuracy: null } }],
  [
    '{"value":{"latitude":1,"longitude":2},"destination":{"latitude":3,"longitude":4}}',
    { value: { latitude: 1, longitude: 2 }, destination: { latitude: 3, longitude: 4 } },
  ],
  ['{"value":{"latitude":1,"longitude":2},"destination":{"latitude":3}}', { value: { latitude: 1, longitude: 2 } }],
  ['{"latitude":91,"longitude":2}', null],
  ['{"latitude":"1","longitude":"2"}', null],
  ['hello', null],
])('%s', (text, position) => {
  expect(readPosition(text)).toEqual(position);
});
