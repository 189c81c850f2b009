import type { MediaStats, StatsRecord, StreamStats } from '../src/nuvrartc/types';

export interface Heard {
  video?: Partial<StreamStats>;
  audio?: Partial<StreamStats>;
  /** Seconds. */
  currentRoundTripTime?: number;
}

/** What a call's statistics tell of the other side's sound and picture. */
export function statsRecord({ audio, currentRoundTripTime, video }: Heard, connectionId = 'one'): StatsRecord {
  const none: MediaStats = { timestamp: 0, inbound: [], outbound: [] };
  const incoming = (stream?: Partial<StreamStats>): MediaStats => ({
    ...none,
    inbound: stream ? [{ id: 'in', timestamp: 0, bitrate: 0, packetRate: 0, packetLossRate: 0, ...stream }] : [],
  });
  return {
    event: 'stats',
    tag: 'stats',
    peerId: 'peer',
    connectionId,
    data: {
      audio: incoming(audio),
      video: incoming(video),
      remote: { audio: none, video: none },
      connection: currentRoundTripTime ? { currentRoundTripTime } : {},
    },
  };
}
