/** How large, how fluid and how heavy the pictures may be that leave this phone. Null: as the engine likes. */
export interface EncoderLimits {
  maxBitrateKbps: number | null;
  width: number | null;
  height: number | null;
  frameRate: number | null;
}

export const noLimits: EncoderLimits = { maxBitrateKbps: null, width: null, height: null, frameRate: null };

export const positiveOrNull = (value: unknown): number | null =>
  typeof value === 'number' && value > 0 ? value : null;

type Values = Pick<RTCRtpEncodingParameters, 'maxBitrate' | 'maxFramerate' | 'scaleResolutionDownBy'>;

function valuesFor(track: MediaStreamTrack, { frameRate, height, maxBitrateKbps, width }: EncoderLimits): Values {
  const picture = track.getSettings();
  const scale = width && height ? Math.max(1, (picture.width ?? 0) / width, (picture.height ?? 0) / height) : null;
  return {
    ...(maxBitrateKbps && { maxBitrate: maxBitrateKbps * 1000 }),
    ...(frameRate && { maxFramerate: frameRate }),
    ...(scale && { scaleResolutionDownBy: scale }),
  };
}

/** Of all pictures that a connection sends. One sender that refuses leaves the others alone. */
export async function applyEncoderLimits(
  connection: RTCPeerConnection | null,
  limits: EncoderLimits,
  log: (...values: unknown[]) => void,
): Promise<void> {
  if (!connection || Object.values(limits).every((limit) => limit === null)) return;
  for (const sender of connection.getSenders()) {
    if (sender.track?.kind !== 'video') continue;
    const values = valuesFor(sender.track, limits);
    try {
      // The engine takes only the parameters that it has handed out last.
      const parameters = sender.getParameters();
      const encodings = parameters.encodings?.length ? parameters.encodings : [{}];
      parameters.encodings = encodings.map((encoding) => ({ ...encoding, ...values }));
      await sender.setParameters(parameters);
      log('[video] encoder limits', values);
    } catch (error) {
      log('[video] setParameters failed:', error);
    }
  }
}
