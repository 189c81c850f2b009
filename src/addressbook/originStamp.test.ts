import { beforeAll, expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { usePhone } from '../platform/phone';
import {
  contactFingerprint,
  diffDocument,
  formatChanges,
  groupFingerprint,
  parseSnapshot,
  stampPayload,
} from './originStamp';

beforeAll(() => usePhone(startRun(memoryPhone('stamps')).phone));

const author = { deviceId: 'D1', agent: 'Agent 1', reason: 'name-sync', now: Date.UTC(2025, 0, 31, 8, 5, 9, 123) };
const named = (name: string, more = {}): { id: string; name: string; attributes: Record<string, unknown> } => ({
  id: 'id1',
  name,
  attributes: {},
  ...more,
});

test('a fingerprint covers what the user sees, in the same way on every device', () => {
  expect(contactFingerprint({ name: 'Ann' })).toBe('2ea4282a04e2aa0e');
  expect(groupFingerprint({ name: 'Work', contacts: [{ id: 'b' }, { id: 'a' }] })).toBe('c35b84dbd4260535');
  const uris = [{ uri: 'b@x', type: 'sip' }, { uri: 'a@x' }];
  const ann = contactFingerprint({ name: 'Ann', uris, attributes: { email: 'x' }, dialog: { subscribe: ' TRUE ' } });
  expect(ann).toBe(contactFingerprint({ name: 'Ann', uris: uris.toReversed(), dialog: { subscribe: true } }));
  expect(ann).not.toBe(contactFingerprint({ name: 'Ann', uris, dialog: { subscribe: 'yes' } }));
});

test('only a write that changes something to be seen claims the contact', () => {
  const written = stampPayload('contact', named('Ann'), null, author);
  expect(written.attributes).toEqual({
    modified_by: 'D1',
    modified_agent: 'Agent 1',
    modified_at: '2025-01-31T08:05:09Z',
    modified_reason: 'name-sync',
    modified_hash: contactFingerprint(named('Ann')),
  });
  const later = { ...author, deviceId: 'D2', reason: '' };
  const muted = stampPayload('contact', named('Ann', { attributes: { muted: true } }), written, later);
  expect(muted.attributes).toEqual({ muted: true, ...written.attributes });
  expect(stampPayload('contact', written, named('Ann'), later).attributes).toEqual({});
  expect(stampPayload('contact', named('Anne'), written, later).attributes).toMatchObject({ modified_by: 'D2' });
});

test('the log tells who has changed what since the last time', () => {
  const first = { contacts: [named('Anne'), named('Bob', { id: 'id2' }), { name: 'no id' }], groups: [] };
  const { changes, snapshot } = diffDocument(first, null, 'D1');
  expect([changes, Object.keys(snapshot.contacts)]).toEqual([null, ['id1', 'id2']]);
  expect(diffDocument(first, { ...snapshot, v: 2 }, 'D1').changes).toBeNull();

  const stored = parseSnapshot(JSON.stringify(snapshot));
  const renamed = stampPayload('contact', named('Ann'), named('Anne'), author);
  const now = { contacts: [renamed, { ...renamed, id: 'id3', name: 'Eve' }], groups: [named('Work', { id: 'g' })] };
  expect(formatChanges(diffDocument(now, stored, 'D1').changes!)).toEqual([
    'update contact id1 "Ann" (was "Anne") -- by this device at 2025-01-31T08:05:09Z (name-sync)',
    'add contact id3 "Eve" -- by a client that does not stamp, after the last stamp: this device at 2025-01-31T08:05:09Z (name-sync)',
    'remove contact id2 "Bob" -- by an unknown device (a removal carries no stamp)',
    'add group g "Work" -- by a client that does not stamp (never stamped)',
  ]);
  const many = Array.from({ length: 51 }, () => diffDocument(now, stored, 'D1').changes![0]!);
  expect(formatChanges(many).at(-1)).toBe('... 1 more not listed (cap 50)');
  for (const unreadable of [null, '{', 'null', '{"v":2}']) expect(parseSnapshot(unreadable)).toBeNull();
});
