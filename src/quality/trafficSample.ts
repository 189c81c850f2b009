import type { ParsedStats } from '../nuvrartc/types';
import type { TrafficSample } from './trafficFigures';

export interface CallSample extends TrafficSample {
  timestamp: number;
  /** Kilobits a second. */
  incomingBitrate: number;
  outgoingBitrate: number;
  jitter: number;
  /** Packets a second. */
  packetRateInbound: number;
  packetRateOutbound: number;
}

/** Null for a moment in which no sound was agreed on. */
export function sampleOfStats({ audio, connection, remote }: ParsedStats): CallSample | null {
  const [heard, sent, told] = [audio.inbound[0], audio.outbound[0], remote.audio.inbound[0]];
  if (!heard && !sent) return null;
  const roundTrip = told?.roundTripTime ?? connection.currentRoundTripTime ?? 0;
  const mimeType = told?.mimeType || heard?.mimeType || sent?.mimeType || '';
  return {
    timestamp: audio.timestamp || Date.now(),
    incomingBitrate: heard?.bitrate ?? 0,
    outgoingBitrate: sent?.bitrate ?? 0,
    latency: (roundTrip / 2) * 1000,
    jitter: heard?.jitter ?? 0,
    packetsLostOutbound: told?.packetLossRate ?? 0,
    packetsLostInbound: heard?.packetLossRate ?? 0,
    packetRateOutbound: sent?.packetRate ?? 0,
    packetRateInbound: heard?.packetRate ?? 0,
    audioCodec: mimeType.split('/').at(-1)!,
  };
}

/** An open microphone that sends nothing is told at once, and then now and again. */
export class SilenceWatch {
  private ticks = 0;

  /** Answers for how long, when it is to be told. */
  look(isMuted: boolean, { packetRateOutbound }: Pick<CallSample, 'packetRateOutbound'>): number | null {
    this.ticks = isMuted || packetRateOutbound >= 1 ? 0 : this.ticks + 1;
    return this.ticks === 3 || (this.ticks > 3 && this.ticks % 5 === 0) ? this.ticks : null;
  }
}

/** Rises at once, falls slowly. */
export function smoothLevel(shown: number, raw: number): number {
  const level = Math.min(1, Math.sqrt(Math.max(0, raw)));
  const next = level > shown ? level : 0.85 * shown + 0.15 * level;
  return Math.abs(next - shown) > 0.005 ? next : shown;
}
