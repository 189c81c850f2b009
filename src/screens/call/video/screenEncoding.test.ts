import { expect, test } from 'vitest';
import { encodeForScreen, screenScale } from './screenEncoding';

test.each([
  [1080, 2340, 1.828],
  [2048, 1536, 1.848],
  [1920, 1080, 1.5],
  [1280, 720, 1],
  [390, 844, 1],
  [0, 0, 1],
])('a screen of %d by %d is sent %d times smaller', (width, height, scale) =>
  expect(screenScale({ width, height })).toBeCloseTo(scale, 3),
);

test('afterwards the camera has its own size again, and keeps a limit that it never had', async () => {
  let parameters = { encodings: [{ maxFramerate: 30 }] } as unknown as RTCRtpSendParameters;
  const sender = {
    getParameters: () => structuredClone(parameters),
    setParameters: async (next: RTCRtpSendParameters) => void (parameters = next),
  } as unknown as RTCRtpSender;
  const screen = { getSettings: () => ({ width: 1920, height: 1080 }), contentHint: '' } as MediaStreamTrack;
  const restore = await encodeForScreen(sender, screen);
  expect(screen.contentHint).toBe('detail');
  expect(parameters.encodings).toEqual([
    { active: true, maxBitrate: 2_000_000, maxFramerate: 15, scaleResolutionDownBy: 1.5 },
  ]);
  await restore();
  expect(parameters.encodings).toMatchObject([{ maxBitrate: 2_000_000, maxFramerate: 30, scaleResolutionDownBy: 1 }]);
});
