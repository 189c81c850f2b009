import { expect, test, vi } from 'vitest';
import { FrameDoor } from './FrameDoor';
import { isSealed, makeSealingKey, openFrame, sealFrame } from './sealedFrame';

const KEY = '00112233445566778899aabbccddeeff';
const SALT = '0011223344556677';
const frame = Uint8Array.from({ length: 40 }, (_, at) => at);

test.each([0, 3])('a frame comes back whole, with %i bytes that everybody can read', async (clearBytes) => {
  const key = await makeSealingKey(KEY, SALT, 1);
  const sealed = await sealFrame(frame, key, clearBytes);
  expect(sealed.slice(0, clearBytes)).toEqual(frame.slice(0, clearBytes));
  expect(sealed.slice(clearBytes, 40)).not.toEqual(frame.slice(clearBytes));
  expect(await openFrame(sealed, key)).toEqual(frame);
  for (const at of [0, clearBytes, sealed.length - 7]) {
    const changed = Uint8Array.from(sealed);
    changed[at]! ^= 1;
    expect(await openFrame(changed, key)).toBeNull();
  }
  expect(await openFrame(sealed, await makeSealingKey(KEY.replace('0', 'f'), SALT, 1))).toBeNull();
});

test('AV1 arrives as one unit that has got its size in front', async () => {
  const key = await makeSealingKey(KEY, SALT, 1);
  const long = new Uint8Array(300).fill(7);
  const sealed = await sealFrame(long, key, 1);
  expect(sealed[0]).toBe(0x08);
  const size = sealed.length - 1;
  const arrived = Uint8Array.from([0x0a, (size & 0x7f) | 0x80, size >> 7, ...sealed.slice(1)]);
  expect(await openFrame(arrived, key)).toEqual(long);
});

test('no two frames of one key are sealed alike, whichever track they belong to', async () => {
  const sealing = await makeSealingKey(KEY, SALT, 1);
  const [sound, picture] = [new FrameDoor(), new FrameDoor()];
  sound.keyed = { sealing, clearBytes: 0 };
  picture.keyed = { sealing, clearBytes: 0 };
  const sealed = await Promise.all([sound, picture, sound].map((door) => door.seal(frame)));
  expect(new Set(sealed.map(String)).size).toBe(3);
});

test('frames in the clear pass until the first sealed one, which needs the key', async () => {
  const sealing = await makeSealingKey(KEY, SALT, 1);
  const sealed = await sealFrame(frame, sealing, 0);
  const door = new FrameDoor();
  expect(isSealed(frame)).toBe(false);
  expect(await door.open(sealed)).toBeNull();
  door.keyed = { sealing, clearBytes: 0 };
  expect(await door.open(frame)).toEqual(frame);
  expect(await door.open(sealed)).toEqual(frame);
  expect(await door.open(frame)).toBeNull();
  expect(await door.open(new Uint8Array())).toHaveLength(0);
  expect(door.opened).toBe(1);
});

test('nobody on the way can add a voice or a picture of their own to a sealed call', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  const sealing = await makeSealingKey(KEY, SALT, 1);
  const [sound, picture] = [new FrameDoor(), new FrameDoor()];
  for (const door of [sound, picture]) door.keyed = { sealing, clearBytes: 0 };
  const opensPicture = async (): Promise<boolean> => (await picture.open(frame)) !== null;
  expect(await opensPicture()).toBe(true);
  vi.advanceTimersByTime(60_000);
  expect(await opensPicture()).toBe(true);
  await sound.open(await sealFrame(frame, sealing, 0));
  expect(await opensPicture()).toBe(true);
  vi.advanceTimersByTime(11_000);
  expect(await opensPicture()).toBe(false);
  expect(await picture.open(await sealFrame(frame, sealing, 0))).toEqual(frame);
  vi.useRealTimers();
});
