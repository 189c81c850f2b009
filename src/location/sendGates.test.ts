import { expect, test } from 'vitest';
import { newEntry, type ShareEntry } from './ownShares';
import type { LocationFix } from './payload';
import { followReturn, hasJustArrived, mayLeave } from './sendGates';

const home = { latitude: 52.37, longitude: 4.9 };
const north = (meters: number): typeof home => ({ ...home, latitude: home.latitude + meters / 111_195 });

const roughly = (meters: number): LocationFix => ({ ...north(meters), accuracy: 1500 });
const indoors = (meters: number): LocationFix => ({ ...north(meters), accuracy: 150 });

const entry = (given: Partial<ShareEntry>): ShareEntry => ({
  ...newEntry(
    {
      uri: 'bob@alpha.test',
      kind: 'meetingRequest',
      expiresAt: 0,
      periodLabel: null,
      meetingSessionId: 'm',
      inReplyTo: null,
      excludeOriginRadiusMeters: 0,
      originPoint: null,
      betterOriginPoint: null,
      destination: null,
      originLocationId: null,
      untilReturnOrigin: null,
      untilReturnFirst: null,
      untilReturnDeparted: false,
      paused: false,
      arrivedAtDest: false,
      hasAnnouncedArrival: false,
    },
    { stage: 'running', isAgreed: true, goOn: async () => undefined },
  ),
  ...given,
});

const sentOn = (share: ShareEntry, way: number[], proximity = 20): number[] =>
  way.filter((meters) => mayLeave(share, north(meters), proximity));

test('nobody sees the user near where they set off, on the way home neither', () => {
  const share = entry({ excludeOriginRadiusMeters: 500 });
  expect(sentOn(share, [0, 499, 501, 900, 499, 0, 600])).toEqual([501, 900, 600]);
});

test.each([
  ['only roughly', 620],
  ['wrongly', -2100],
])('nobody sees the user at home when their phone knew %s where they set off', (_, first) => {
  const share = entry({ excludeOriginRadiusMeters: 500 });
  const way = [roughly(first), home, north(400), roughly(1900), north(2600), home];
  expect(way.map((fix) => mayLeave(share, fix, 20))).toEqual([false, false, false, false, true, false]);
});

test('who arrives unseen is not seen on the way from there', () => {
  const share = entry({ excludeOriginRadiusMeters: 500, destination: north(300) });
  expect(sentOn(share, [0, 300, 900])).toEqual([]);
});

test.each([
  [20, [100, 70, 29]],
  [50, [100, 51, 49]],
])('with a proximity of %d m, the last position is the one at the meeting point', (proximity, sent) => {
  expect(sentOn(entry({ destination: home }), [...sent, 20, 300], proximity)).toEqual(sent);
});

test('who is paused at the meeting point still has their last position to send', () => {
  const share = entry({ destination: home, paused: true });
  expect(sentOn(share, [200, 10])).toEqual([]);
  share.paused = false;
  expect(sentOn(share, [10, 10])).toEqual([10]);
});

test('who shares until they return is back within 100 m, after they were farther away', () => {
  const share = entry({ kind: 'untilIReturn' });
  expect([0, 99.9, 101, 300, 101, 99].map((meters) => followReturn(share, north(meters)))).toEqual([
    null,
    null,
    'left',
    null,
    null,
    'back',
  ]);
  expect(followReturn(entry({ kind: 'fixed' }), home)).toBeNull();
});

test.each([
  ['later', [home, roughly(300), home, north(150), roughly(0), home]],
  ['at first', [roughly(300), home, home, north(150), roughly(0), home]],
  ['at first, and wrongly', [roughly(1700), home, home, north(150), roughly(0), home]],
  ['at home', [indoors(0), indoors(170), indoors(-200), indoors(500), indoors(250), indoors(170)]],
  ['at home, but not at the door', [indoors(120), home, indoors(120), north(2000), north(250), indoors(120)]],
])('a phone that knows only roughly where it is %s does not end the way before it begins', (_, way) => {
  const share = entry({ kind: 'untilIReturn' });
  expect(way.map((fix) => followReturn(share, fix))).toEqual([null, null, null, 'left', null, 'back']);
});

test.each([
  ['sets off towards there', [125, 200, 500, 1000, 500, 0]],
  ['comes home from there', [-300, -1000, 1000, 400, 240, 0]],
  ['goes round the block', [-120, -150, 200, 0]],
])('whoever %s is seen until they are home, wherever the phone thought at first that they were', (_, way) => {
  const share = entry({ kind: 'untilIReturn' });
  for (const fix of [indoors(150), home]) followReturn(share, fix);
  const told = way.map((meters) => followReturn(share, { ...north(meters), accuracy: 10 }));
  expect(way[told.indexOf('back')]).toBe(0);
});

test('arriving is told once', () => {
  const share = entry({ destination: home });
  expect([31, 29, 5].map((meters) => hasJustArrived(share, north(meters)))).toEqual([false, true, false]);
  expect(hasJustArrived(entry({}), home)).toBe(false);
});
