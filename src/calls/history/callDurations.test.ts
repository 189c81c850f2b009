import { expect, test } from 'vitest';
import { formatCallDuration, formatCallDurationClock, withServerDuration } from './callDurations';
import { entriesOf, newestOfEach } from './serverHistoryRules';
import { dateInZone } from './zonedTimes';

test.each([
  [0, '', ''],
  ['soon', '', ''],
  [5, '0:05', '00:05'],
  [83, '1:23', '01:23'],
  [3600, '1:00:00', '01:00:00'],
  [3725, '1:02:05', '01:02:05'],
])('%s s', (seconds, short, clock) => {
  expect([formatCallDuration(seconds), formatCallDurationClock(seconds)]).toEqual([short, clock]);
});

test('the duration that the server has measured replaces the one in a note, and nothing else', () => {
  const note = '10:11:12 - incoming audio call ended after 01:02';
  expect(withServerDuration(note, 65)).toBe('10:11:12 - incoming audio call ended after 01:05');
  expect(withServerDuration(note, 0)).toBe(note);
  expect(withServerDuration('Call ended (Busy)', 65)).toBe('Call ended (Busy)');
});

test.each([
  ['2026-01-15 12:00:00', 'Europe/Paris', '2026-01-15T11:00:00.000Z'],
  ['2026-07-15 12:00:00', 'Europe/Paris', '2026-07-15T10:00:00.000Z'],
  ['2026-03-29 03:30:00', 'Europe/Paris', '2026-03-29T01:30:00.000Z'], // the first hour of summer
  ['2026-07-15T12:00:00Z', 'Europe/Paris', '2026-07-15T12:00:00.000Z'],
  ['2026-07-15 12:00:00', 'Nowhere/Land', undefined],
  ['noon', 'UTC', undefined],
])('%s in %s', (text, zone, instant) => {
  expect(dateInZone(text, zone)?.toISOString()).toBe(instant);
});

test('each address shows its newest new call', () => {
  const call = { displayName: '', timezone: 'UTC', duration: 0, media: ['audio'], fromTag: '', toTag: '', proxyIP: '' };
  const history = {
    placed: [{ ...call, sessionId: 'old', remoteParty: 'Bob@alpha.test', startTime: '2026-01-01 10:00:00' }],
    received: [
      { ...call, sessionId: 'new', remoteParty: 'bob@alpha.test', startTime: '2026-01-02 10:00:00' },
      { ...call, sessionId: 'known', remoteParty: 'bob@alpha.test', startTime: '2026-01-03 10:00:00' },
    ],
  };
  const entries = entriesOf(history, (address) => address);
  expect(newestOfEach(entries, new Set(['known'])).map(({ sessionId }) => sessionId)).toEqual(['new']);
});
