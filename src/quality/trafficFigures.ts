const SHOWN = 30;

/** How a call was during one second. */
export interface TrafficSample {
  /** Milliseconds, one way. */
  latency: number;
  /** Percent. */
  packetsLostInbound?: number;
  packetsLostOutbound?: number;
  audioCodec?: string;
}

/** The newest on the right; what is missing is nothing. */
const lastOf = (values: readonly number[]): number[] =>
  [...Array.from({ length: SHOWN }, () => 0), ...values].slice(-SHOWN);
const levelOf = (series: readonly number[]): number => series.slice(-3).reduce((sum, value) => sum + value, 0) / 3;

export function trafficFigures(samples: readonly TrafficSample[]): {
  latency: number[];
  loss: number[];
  latencyLevel: number;
  lossLevel: number;
  codec: string;
} {
  const latency = lastOf(samples.map((sample) => sample.latency));
  const loss = lastOf(samples.map((sample) => (sample.packetsLostInbound ?? 0) + (sample.packetsLostOutbound ?? 0)));
  const codec = samples.findLast(({ audioCodec }) => audioCodec)?.audioCodec ?? 'Audio';
  return {
    latency,
    loss,
    latencyLevel: levelOf(latency),
    lossLevel: levelOf(loss),
    codec: codec.charAt(0).toUpperCase() + codec.slice(1),
  };
}
