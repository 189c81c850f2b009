import { operations } from '../core/operations';
import type { Call } from '../nuvrartc/types';
import { applyEncoderLimits, type EncoderLimits, positiveOrNull } from './encoderLimits';

/** The user's video profile, for the pictures of sealed calls and of rooms. */
export const videoLimits = operations({
  setVideoMaxBitrateKbps(kbps: number | null): void {
    this._encoderLimits = { ...this._encoderLimits, maxBitrateKbps: positiveOrNull(kbps) };
  },

  setVideoEncoderTarget(width: number | null, height: number | null, frameRate: number | null): void {
    this._encoderLimits = {
      ...this._encoderLimits,
      width: positiveOrNull(width),
      height: positiveOrNull(height),
      frameRate: positiveOrNull(frameRate),
    };
  },

  getVideoEncoderTarget(): Pick<EncoderLimits, 'width' | 'height' | 'frameRate'> {
    const { frameRate, height, width } = this._encoderLimits;
    return { width, height, frameRate };
  },

  reapplyVideoEncoderParams(call: Call): void {
    void this.getZrtpSession(call)?.applyVideoLimits(true);
  },

  applyVideoEncoderParamsToPc(connection: RTCPeerConnection, label = 'conference'): void {
    const log = (...values: unknown[]): void => console.log(`[video] [${label}]`, ...values);
    void applyEncoderLimits(connection, this._encoderLimits, log);
  },
});
