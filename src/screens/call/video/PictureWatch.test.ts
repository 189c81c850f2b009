import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MemoryTrack } from '../../../../phone/memory/media/MemoryTrack';
import { memoryPhone, startRun } from '../../../../test/memoryPhone';
import { usePhone } from '../../../platform/phone';
import { type PictureCounters, type PictureState, PictureWatch } from './PictureWatch';

beforeEach(() => {
  usePhone(startRun(memoryPhone('alice')).phone);
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

type Seen = 'camera' | 'screen';

interface Watched {
  track: MemoryTrack;
  watch: PictureWatch;
  state(): PictureState;
  after(seconds: number): Promise<PictureState>;
}

function look(
  readCounters: () => Promise<PictureCounters | null>,
  isScreen = false,
  muted = false,
  lastSeen: Seen | null = muted ? null : 'camera',
): Watched {
  const track = new MemoryTrack('video', 'remote');
  track.muted = muted;
  let state: PictureState = 'live';
  const changed = (next: PictureState): void => void (state = next);
  const remote = track as unknown as MediaStreamTrack;
  const seen = new WeakMap<MediaStreamTrack, Seen>(lastSeen ? [[remote, lastSeen]] : []);
  const watch = new PictureWatch(remote, { isScreen, seen, readCounters, changed });
  return {
    track,
    watch,
    state: () => state,
    async after(seconds) {
      await vi.advanceTimersByTimeAsync(seconds * 1000);
      return state;
    },
  };
}
const still = async (): Promise<PictureCounters> => ({ bytes: 5, frames: 5 });

test('a picture that stops is held for a while, then the face takes its place, until it comes again', async () => {
  const { after, state, track } = look(still);
  track.mute(true);
  expect([await after(2), await after(1), await after(6), await after(1)]).toEqual(['live', 'poor', 'poor', 'gone']);
  track.mute(false);
  expect(state()).toBe('live');
  expect(await after(20)).toBe('live');
});

test('a camera that never sent anything has no last frame to hold', () => {
  expect(look(still, false, true).state()).toBe('gone');
});

test('a picture that trickles is poor, and comes back from the dead', async () => {
  let frames = 1;
  const { after, track } = look(async () => ({ bytes: 0, frames }));
  track.mute(true);
  expect(await after(10)).toBe('gone');
  frames = 2;
  expect(await after(1)).toBe('poor');
  frames = 3;
  expect(await after(9)).toBe('poor');
});

test('a reading that hangs is given up, and changes nothing when it comes at last', async () => {
  const late: ((counters: PictureCounters) => void)[] = [];
  const readCounters = vi.fn(() => new Promise<PictureCounters>((read) => late.push(read)));
  const { after, state, track, watch } = look(readCounters);
  track.mute(true);
  await after(5);
  expect(readCounters).toHaveBeenCalledTimes(1);
  await after(1);
  expect(readCounters).toHaveBeenCalledTimes(2);
  watch.stop();
  for (const read of late) read({ bytes: 0, frames: 0 });
  expect(await after(20)).toBe(state());
  expect(state()).toBe('live');
});

test('a shared screen may stand still: after 15 seconds the viewer learns it', async () => {
  const { after, track } = look(still, true, true);
  expect([await after(14), await after(1)]).toEqual(['live', 'stale']);
  track.mute(false);
  expect(await after(0)).toBe('live');
});

test('who comes back when the camera has just closed finds a face after a second, and the picture once it is on', async () => {
  let frames = 7;
  const { after, state } = look(async () => ({ bytes: 0, frames }), false, false, null);
  expect([state(), await after(0.9), await after(0.2)]).toEqual(['live', 'live', 'gone']);
  frames = 8;
  expect(await after(0.1)).toBe('live');
});

test('whoever stops sharing their screen is covered at once, until their camera sends something', async () => {
  let frames = 7;
  const { after, state, track } = look(async () => ({ bytes: 0, frames }), false, false, 'screen');
  expect(state()).toBe('gone');
  frames = 8; // of the screen still
  expect(await after(0.5)).toBe('gone');
  expect(await after(1)).toBe('gone');
  frames = 9;
  expect(await after(0.1)).toBe('live');
  track.mute(true);
  expect(await after(3)).toBe('poor');
});

test('a camera that was off while the screen was shared stays so, and is seen as soon as it is on', async () => {
  const { after, state, track } = look(still, false, true, 'screen');
  track.mute(false); // the last picture of the screen
  expect(await after(2)).toBe('gone');
  track.mute(true);
  expect(await after(20)).toBe('gone');
  track.mute(false);
  expect(state()).toBe('live');
});
