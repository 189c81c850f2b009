import { expect, test } from 'vitest';
import { buildTick, FetchScheduler, isFresh, parseTick, SendThrottle } from './changeNotice';

function throttle(): { at(ms: number): SendThrottle; change(at: number, ...ids: (string | null)[]): void } {
  let now = 0;
  const sending = new SendThrottle(() => now);
  const at = (ms: number): SendThrottle => {
    now = ms;
    return sending;
  };
  return { at, change: (ms, ...ids) => ids.forEach((id) => at(ms).note('contact', id)) };
}

test('a burst of writes makes one notice, 3 s after the last one, and the next one waits', () => {
  const { at, change } = throttle();
  change(0, 'a');
  change(2000, 'b', 'a');
  expect(at(2000).delay()).toBe(3000);
  expect(at(4999).take(true)).toBeNull();
  expect(at(5000).take(false)).toBeNull(); // something is still being written
  expect(at(5000).take(true)).toEqual({ contactIds: ['a', 'b'], groupIds: [], truncated: false });
  change(9000, 'c');
  expect(at(9000).delay()).toBe(6000);
});

test('writes without pause are announced after 30 s, without saying what they are', () => {
  const { at, change } = throttle();
  for (let ms = 0; ms <= 30_000; ms += 2000) change(ms, `${ms}`);
  expect(at(30_000).take(true)?.truncated).toBe(true);
});

test.each([
  [64, null, false],
  [65, null, true],
  [1, 'unnamed', true],
])('a notice names up to 64 contacts: of %i, one %s', (count, unnamed, truncated) => {
  const { at, change } = throttle();
  change(0, ...Array.from({ length: count }, (_, id) => `${id}`), ...(unnamed ? [null] : []));
  expect(at(3000).take(true)?.truncated).toBe(truncated);
});

test('the seventh notice within five minutes waits, and what happens during a run is not announced', () => {
  const { at, change } = throttle();
  for (let turn = 0; turn < 6; turn += 1) {
    change(turn * 20_000, 'a');
    expect(at(turn * 20_000 + 3000).take(true)).not.toBeNull();
  }
  change(120_000, 'b');
  expect([at(123_000).take(true), at(123_000).fuseBlown]).toEqual([null, true]);
  expect(at(303_001).take(true)?.contactIds).toEqual(['b']);
  at(400_000).suppress();
  expect(at(400_000).note('contact', 'c')).toBe(false);
  at(400_000).resume();
  expect(at(400_000).note('contact', 'c')).toBe(true);
});

test('notices lead to one fetch, and one that comes during it to one more', () => {
  let now = 0;
  const fetches = new FetchScheduler(
    () => now,
    () => 0.5,
  );
  expect([fetches.schedule(), fetches.schedule()]).toEqual([5500, null]);
  expect(fetches.fire(false)).toEqual({ fetch: false, retryIn: 5500 });
  expect(fetches.fire(true)).toEqual({ fetch: true, retryIn: null });
  expect(fetches.schedule()).toBeNull();
  now = 1000;
  expect(fetches.done()).toBe(14_000);
  const pauses = [];
  for (let fetch = 0; fetch < 14; fetch += 1) {
    if (fetches.fire(true).fetch) fetches.done();
    else pauses.push(fetches.schedule() ?? 'armed');
  }
  expect(pauses).toHaveLength(5); // ten were allowed
});

test('each time there are too many fetches, the pause is longer', () => {
  const fetches = new FetchScheduler(
    () => 0,
    () => 0,
  );
  for (let fetch = 0; fetch < 10; fetch += 1) {
    fetches.fire(true);
    fetches.done();
  }
  const pauses = Array.from({ length: 5 }, () => fetches.fire(true).retryIn);
  expect(pauses).toEqual([30_000, 60_000, 120_000, 300_000, 300_000]);
});

test('a notice says what has changed, or only that something has', () => {
  const body = buildTick({ origin: 'me', timestamp: 5, contactIds: ['a', null, 'a', 7, ''], groupIds: [] });
  expect(body).toBe('{"v":1,"origin":"me","timestamp":5,"contactIds":["a","7"],"groupIds":[]}');
  expect(buildTick({ timestamp: 5, truncated: true })).toBe('{"v":1,"origin":"","timestamp":5,"truncated":true}');
  const bare = { v: 1, origin: '', timestamp: 1, contactIds: null, groupIds: null, truncated: false };
  expect(parseTick('{"v":1,"timestamp":1}')).toEqual(bare);
  for (const odd of ['{"v":"1","timestamp":1}', '{"v":1,"timestamp":"1"}', 'null', '{'])
    expect(parseTick(odd)).toBeNull();
  expect([880, 1010, 879, 1011, '1000'].map((time) => isFresh(time, 1000))).toEqual([true, true, false, false, false]);
});
