import { beforeEach, expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { Belongings } from '../foundation/belongings';
import { usePhone } from '../platform/phone';
import { type MeetingEvents, Meetings } from './Meetings';

const BOB = 'bob@alpha.test';
const point = { latitude: 52.37, longitude: 4.9 };
const north = (meters: number): typeof point => ({ ...point, latitude: point.latitude + meters / 111_195 });

const events = {
  proximityMeters: () => 20,
  close: vi.fn<MeetingEvents['close']>(),
  met: vi.fn<MeetingEvents['met']>(),
  expired: vi.fn<MeetingEvents['expired']>(),
  destinationKnown: vi.fn<MeetingEvents['destinationKnown']>(),
};
let meetings: Meetings;

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  usePhone(startRun(memoryPhone('alice')).phone);
  meetings = new Meetings(events, new Belongings());
  return () => vi.useRealTimers();
});

const seen = (meters: number, isOwn = false, accuracy = 5): void =>
  meetings.note('m', BOB, { action: 'location', value: { ...north(meters), accuracy } }, isOwn);

test('people have met when they stay together for a while; passing by is not enough', () => {
  seen(0, true);
  for (const [meters, ms] of [
    [18, 10_000],
    [25, 1000],
    [18, 10_000],
    [15, 4000],
    [15, 0],
  ] as const) {
    seen(meters);
    vi.advanceTimersByTime(ms);
  }
  expect(events.met).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  seen(15);
  seen(15);
  expect(events.met.mock.calls).toEqual([['m', BOB]]);
  expect(events.close.mock.calls).toEqual([[BOB]]);
});

test('two who have both arrived have met, however long ago, on whichever side of the place, also indoors', () => {
  meetings.expect('m', BOB, null, point);
  seen(-29, true, 150);
  vi.advanceTimersByTime(600_000);
  seen(29, false, 150);
  vi.advanceTimersByTime(14_000);
  expect(events.met).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(events.met).toHaveBeenCalledTimes(1);
});

test.each([
  { who: 'who have both come from afar', from: [-1000, 1000], to: [-120, 90], minutes: 10, times: 1 },
  { who: 'who only stop there', from: [-1000, 1000], to: [-120, 90], minutes: 9, times: 0 },
  { who: 'one of whom may be late, at home next door', from: [-120, 1000], to: [-120, 90], minutes: 29, times: 0 },
  { who: 'one of whom was there before', from: [-120, 1000], to: [-120, 90], minutes: 30, times: 1 },
  { who: 'who live next door, and are at home', from: [-120, 90], to: [-120, 90], minutes: 60, times: 0 },
  { who: 'one of whom is in the next street', from: [-1000, 1000], to: [-120, 260], minutes: 60, times: 0 },
])('two, known to 150 m, $who, have met: $times', ({ from, minutes, times, to }) => {
  meetings.expect('m', BOB, null, point);
  for (const [own, other] of [from, ...Array<number[]>(minutes + 1).fill(to)]) {
    seen(own!, true, 150);
    seen(other!, false, 150);
    vi.advanceTimersByTime(60_000);
  }
  expect(events.met).toHaveBeenCalledTimes(times);
});

test('who passes where the other one was long ago is not near', () => {
  seen(0, true);
  vi.advanceTimersByTime(181_000);
  seen(5);
  expect(events.close).not.toHaveBeenCalled();
  seen(9000, true);
  seen(8900);
  expect(events.close.mock.calls).toEqual([[BOB]]);
});

test('a meeting that is over expires no more', () => {
  meetings.expect('m', BOB, Date.now() + 1000);
  meetings.expect('n', BOB, Date.now() + 1000);
  meetings.expect('n', BOB, Date.now() + 5000);
  meetings.forget('m');
  vi.advanceTimersByTime(1000);
  expect(events.expired.mock.calls).toEqual([['n', BOB]]);
});

test('a place that hides the true one brings nobody nearer', () => {
  seen(0, true);
  meetings.note('m', BOB, { action: 'location', value: north(5), privacyDeferred: true, destination: point }, false);
  expect(events.close).not.toHaveBeenCalled();
  expect(events.destinationKnown.mock.calls).toEqual([['m', point]]);
});

test.each([
  { where: 'at the agreed place', meters: 0, agreed: point, times: 1 },
  { where: 'near it', meters: 200, agreed: point, times: 0 },
  { where: 'at a place that was named later', meters: 0, agreed: null, times: 0 },
])('who hides is found $where: $times', ({ agreed, meters, times }) => {
  meetings.expect('m', BOB, null, point);
  seen(meters);
  meetings.noteUnseen('m', north(meters), agreed);
  vi.advanceTimersByTime(15_000);
  seen(meters);
  expect(events.met).toHaveBeenCalledTimes(times);
});

test('who rides past the house in which the other one waits has not met them', () => {
  meetings.expect('m', BOB, null, point);
  seen(-60, true, 60);
  for (let meters = 1000; meters > -300; meters -= 25) {
    seen(-60, true, 60);
    seen(meters, false, 65);
    vi.advanceTimersByTime(5000);
  }
  expect(events.met).not.toHaveBeenCalled();
});

test('who hides at the agreed place is not given away to somebody who stays next door', () => {
  meetings.expect('m', BOB, null, point);
  for (const meters of [1000, ...Array<number>(60).fill(120)]) {
    meetings.noteUnseen('m', point, point);
    seen(meters, false, 150);
    vi.advanceTimersByTime(60_000);
  }
  expect(events.met).not.toHaveBeenCalled();
});
