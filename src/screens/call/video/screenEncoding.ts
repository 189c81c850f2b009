import type { Size } from './zoom';

/** Small enough for any line, and still readable. */
const LONGEST_SIDE = 1280;
const LARGEST_AREA = 1280 * 720;

/** So many times smaller a screen is sent than it is. */
export function screenScale({ height, width }: Size): number {
  if (!width || !height) return 1;
  return Math.max(1, Math.max(width, height) / LONGEST_SIDE, Math.sqrt((width * height) / LARGEST_AREA));
}

type Limits = Pick<RTCRtpEncodingParameters, 'scaleResolutionDownBy' | 'maxBitrate' | 'maxFramerate'>;

/** Sharp letters matter more than smooth movement. Answers the way back to what suits a camera. */
export async function encodeForScreen(sender: RTCRtpSender, screen: MediaStreamTrack): Promise<() => Promise<void>> {
  const { height = 0, width = 0 } = screen.getSettings();
  const scale = screenScale({ height, width });
  console.log('[screen-share] capture', width && height ? `${width}x${height}` : 'unknown', scale.toFixed(3));
  if ('contentHint' in screen) screen.contentHint = 'detail';
  const before: Limits[] = [];
  await change(sender, (encoding) => {
    const { maxBitrate, maxFramerate, scaleResolutionDownBy } = encoding;
    before.push({
      ...(maxBitrate !== undefined && { maxBitrate }),
      ...(maxFramerate !== undefined && { maxFramerate }),
      ...(scaleResolutionDownBy !== undefined && { scaleResolutionDownBy }),
    });
    return { active: true, scaleResolutionDownBy: scale, maxBitrate: 2_000_000, maxFramerate: 15 };
  });
  return () =>
    change(sender, (_encoding, place) => {
      const { scaleResolutionDownBy = 1, ...limits } = before[place] ?? before[0] ?? {};
      return { ...limits, scaleResolutionDownBy: Math.max(1, scaleResolutionDownBy) };
    });
}

/** Without them the picture goes out all the same. */
async function change(
  sender: RTCRtpSender,
  limits: (encoding: RTCRtpEncodingParameters, place: number) => Partial<RTCRtpEncodingParameters>,
): Promise<void> {
  try {
    const parameters = sender.getParameters();
    if (parameters.encodings.length === 0) parameters.encodings = [{}];
    parameters.encodings = parameters.encodings.map((encoding, place) => ({ ...encoding, ...limits(encoding, place) }));
    await sender.setParameters(parameters);
  } catch (error) {
    console.log('[screen-share] setParameters failed:', (error as Error).message);
  }
}
