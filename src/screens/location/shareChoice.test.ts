import { expect, test } from 'vitest';
import { chosenOrigin, firstOrigin, followed, panned, zoomedOrigin } from './originPin';
import {
  defaultSelectionFor,
  effectiveShare,
  possibleSelection,
  type ShareOccasion,
  type ShareSelection,
  withMode,
  withoutImpossibleMeeting,
} from './shareChoice';
import { formatExpiry } from './shareTexts';

const HOUR = 3_600_000;
const friend: ShareOccasion = {
  liveTypes: { meet: false, share: false },
  permissionLevel: 'always',
  meetMode: false,
  isCaregiver: false,
  selfShare: false,
  lastShareOption: null,
};
const sharing = { meet: false, share: true };
const both = { meet: true, share: true };
const lastly = (mode: string, selectedInterval?: number): Partial<ShareOccasion> => ({
  lastShareOption: { mode, selectedInterval },
});

test.each<[string, Partial<ShareOccasion>, ShareSelection['mode'], number]>([
  ['a friend', {}, 'once', 0],
  ['who got four hours', lastly('untilStopped', 2), 'untilStopped', 2],
  ['of whom too little is remembered', lastly('untilStopped', 0), 'untilStopped', 3],
  ['who saw the user come home', lastly('untilReturn'), 'untilReturn', 0],
  ['a caregiver', { isCaregiver: true, ...lastly('once') }, 'untilReturn', 0],
  ['a caregiver who sees the user', { isCaregiver: true, liveTypes: sharing }, 'once', 0],
  ['who sees the user already', { ...lastly('untilStopped', 2), liveTypes: sharing }, 'meet', 3],
  ['who also meets the user', { ...lastly('untilStopped', 2), liveTypes: both }, 'once', 0],
  ['a place to meet', { meetMode: true, permissionLevel: 'foregroundOnly', liveTypes: both }, 'meet', 3],
])('for %s, the dialog opens with what fits', (_, occasion, mode, selectedInterval) =>
  expect(defaultSelectionFor({ ...friend, ...occasion })).toEqual({ mode, selectedInterval }),
);

test('periods stay chosen while they make sense', () => {
  const day: ShareSelection = { mode: 'untilStopped', selectedInterval: 4 };
  expect(withMode(day, 'meet')).toEqual({ mode: 'meet', selectedInterval: 4 });
  expect(withMode(withMode(day, 'once'), 'untilStopped').selectedInterval).toBe(3);
  expect(effectiveShare(withMode(day, 'meet'))).toEqual({
    durationMs: 24 * HOUR,
    periodLabel: 'until we meet',
    kind: 'meetingRequest',
  });
});

test('a start that is to stay hidden never leaves by another choice', () => {
  const meeting = withMode({ mode: 'once', selectedInterval: 0 }, 'meet');
  const inUse = { ...friend, permissionLevel: 'whenInUse' } as const;
  for (const occasion of [inUse, { ...friend, liveTypes: { meet: true, share: false } }]) {
    expect(withoutImpossibleMeeting(meeting, occasion).mode).toBe('once');
    expect(withoutImpossibleMeeting(meeting, { ...occasion, meetMode: true })).toBe(meeting);
    expect(possibleSelection(meeting, { ...occasion, meetMode: true }).mode).toBe('meet');
  }
  // All others keep their tick, and one position is sent.
  const untilStopped = withMode(meeting, 'untilStopped');
  expect(withoutImpossibleMeeting(untilStopped, inUse)).toBe(untilStopped);
  expect(possibleSelection(untilStopped, inUse)).toEqual({ mode: 'once', selectedInterval: 3 });
});

const HOME = { latitude: 52.37, longitude: 4.9 };

test('where a share begins is where the user has put it, wherever the phone is found', () => {
  const pin = panned(firstOrigin(HOME), -100, 0);
  const chosen = chosenOrigin(pin)!;
  expect(chosen.longitude).toBeLessThan(HOME.longitude);
  const moved = followed(pin, { latitude: 52.3705, longitude: 4.8995 });
  expect(chosenOrigin(moved)).toEqual({
    latitude: expect.closeTo(chosen.latitude, 6),
    longitude: expect.closeTo(chosen.longitude, 6),
  });
  expect(zoomedOrigin(pin, 1).pan.x).toBe(-200);
  expect(chosenOrigin(zoomedOrigin(pin, 1))!.longitude).toBeCloseTo(chosen.longitude, 9);
  expect(zoomedOrigin(zoomedOrigin(pin, 1), 1).pan.x).toBe(-240);
  expect(chosenOrigin(firstOrigin(HOME))).toBeNull();
});

test('a request says until when it can be answered', () => {
  const now = new Date(2026, 2, 31, 8, 0);
  const at = (day: number): string => formatExpiry(new Date(2026, 2, day, 9, 30).getTime(), now);
  expect([at(31), at(32)]).toEqual([
    expect.stringMatching(/^today at 0?9:30/),
    expect.stringMatching(/^tomorrow at 0?9/),
  ]);
  expect(at(33)).toMatch(/^\d.* at 0?9:30/);
  expect(formatExpiry(null, now)).toBe('');
});
