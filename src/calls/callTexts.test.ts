import { expect, test } from 'vitest';
import { anonymousLabel, callDuration, callNote, endNotice } from './callTexts';

test.each([
  [0, '00:00'],
  [65, '01:05'],
  [3600, '60:00'],
  [3601, '01:00:01'],
  [36_061, '10:01:01'],
])('%s seconds last %s', (seconds, text) => expect(callDuration(seconds)).toBe(text));

const noon = new Date(2026, 0, 2, 12, 3, 4);
const call = { direction: 'outgoing', media: 'audio', seconds: 65, reason: 'Hangup', anonymous: null } as const;

test.each([
  [{}, '12:03:04 - outgoing audio call ended after 01:05'],
  [{ seconds: 0 }, '12:03:04 - outgoing audio call ended after 00:00'],
  [{ seconds: null, direction: 'incoming', media: 'video' }, '12:03:04 - incoming video call ended (Hangup)'],
  [{ anonymous: 'Sam' }, '12:03:04 - Call from "Sam" for 01:05'],
  [{ anonymous: 'Sam', seconds: null }, '12:03:04 - Call from "Sam" terminated (Hangup)'],
] as const)('a call %j leaves the note "%s"', (facts, note) => {
  expect(callNote({ ...call, ...facts }, noon)).toBe(note);
});

test.each([
  ['x1@guest.alpha.test', 'Sam', 'Sam'],
  ['x1@guest.alpha.test', ' X1 ', 'Anonymous caller'],
  ['x1@guest.alpha.test', '', 'Anonymous caller'],
  ['bob@alpha.test', 'Bob', null],
])('%s, who is called "%s", is shown as %s', (uri, displayName, label) => {
  expect(anonymousLabel({ uri, displayName })).toBe(label);
});

test.each([
  ['Call ended after 01:05', 65, 'Incoming call (01:05)'],
  ['Busy', null, 'Incoming call'],
  ['Payment required', null, null],
  ['Byelorussia has no lines', null, 'Byelorussia has no lines'],
])('an incoming call that ended with "%s" elsewhere is announced as %s', (reason, seconds, notice) => {
  expect(endNotice({ reason, seconds })).toBe(notice);
});
