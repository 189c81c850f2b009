import { expect, type Mock, test, vi } from 'vitest';
import { applyEncoderLimits, type EncoderLimits, noLimits } from './encoderLimits';

interface Sender {
  track: object;
  setParameters: Mock<(parameters: { encodings: object[] }) => Promise<void>>;
  getParameters(): object;
}

const sender = (kind: string, width: number, height: number, encodings: object[]): Sender => {
  const setParameters = vi.fn<(parameters: { encodings: object[] }) => Promise<void>>(async () => undefined);
  const track = { kind, getSettings: () => ({ width, height }) };
  return { track, setParameters, getParameters: () => ({ transactionId: 't', encodings: structuredClone(encodings) }) };
};
const apply = (senders: object[], limits: Partial<EncoderLimits>): Promise<void> =>
  applyEncoderLimits(
    { getSenders: () => senders } as unknown as RTCPeerConnection,
    { ...noLimits, ...limits },
    vi.fn(),
  );

test.each<[Partial<EncoderLimits>, object]>([
  [
    { maxBitrateKbps: 800, frameRate: 24 },
    { maxBitrate: 800_000, maxFramerate: 24 },
  ],
  [{ width: 640, height: 480 }, { scaleResolutionDownBy: 2 }],
  [{ width: 1920, height: 1080 }, { scaleResolutionDownBy: 1 }],
  [{ width: 640, frameRate: 30 }, { maxFramerate: 30 }],
])('%j holds for every encoding of a picture of 1280 x 720', async (limits, values) => {
  const [video, audio] = [sender('video', 1280, 720, [{ rid: 'a' }, { rid: 'b' }]), sender('audio', 0, 0, [{}])];
  await apply([audio, video], limits);
  expect(video.setParameters.mock.calls[0]![0].encodings).toEqual([
    { rid: 'a', ...values },
    { rid: 'b', ...values },
  ]);
  expect(audio.setParameters).not.toHaveBeenCalled();
});

test('without limits nothing is touched, and a sender that refuses leaves the others alone', async () => {
  const [refusing, other] = [sender('video', 640, 480, []), sender('video', 640, 480, [])];
  await apply([refusing], {});
  expect(refusing.setParameters).not.toHaveBeenCalled();
  refusing.setParameters.mockRejectedValue(new Error('No'));
  await apply([refusing, other], { frameRate: 24 });
  expect(other.setParameters.mock.calls[0]![0].encodings).toEqual([{ maxFramerate: 24 }]);
});
