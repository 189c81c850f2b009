/** One direction of one kind of media, as the call's statistics tell it. */
export interface MediaFigures {
  timestamp?: number;
  bytesSent?: number;
  bytesReceived?: number;
  packetRate?: number;
  packetsReceived?: number;
  packetsLost?: number;
  /** Seconds. */
  jitter?: number;
  frameWidth?: number;
  frameHeight?: number;
  framesPerSecond?: number;
}
interface BothWays {
  inbound?: readonly MediaFigures[];
  outbound?: readonly MediaFigures[];
}
export interface CallFigures {
  audio?: BothWays;
  video?: BothWays;
  /** Seconds. */
  connection?: { currentRoundTripTime?: number };
}

const AVERAGE_OVER_MS = 15_000;
/** Where bytes aren't counted, a packet counts as so many. */
const USUAL_PACKET_BYTES = 1200;

/** Sums a call's statistics up in one short line: speeds, picture, delay, and losses that people notice. */
export class FiguresLine {
  private readonly counted = new Map<string, { bytes: number; at: number }>();
  private speeds: { at: number; up: number; down: number }[] = [];

  /** Null when there is nothing to tell. */
  next({ audio, connection, video }: CallFigures, now = Date.now()): string | null {
    const [heard, said] = [audio?.inbound?.[0], audio?.outbound?.[0]];
    const [seen, shown] = [video?.inbound?.[0], video?.outbound?.[0]];
    if (!heard && !said && !seen && !shown) return null;
    const up = this.sent('video up', shown) + this.sent('audio up', said);
    const down = this.received('video down', seen) + this.received('audio down', heard);
    this.speeds = [...this.speeds.filter(({ at }) => now - at < AVERAGE_OVER_MS), { at: now, up, down }];
    const average = (way: 'up' | 'down'): number =>
      this.speeds.reduce((sum, speed) => sum + speed[way], 0) / this.speeds.length;

    const { frameHeight: height = 0, frameWidth: width = 0, framesPerSecond = 0 } = seen ?? {};
    const delay = (connection?.currentRoundTripTime ?? 0) * 1000;
    const jitter = (seen?.jitter || heard?.jitter || 0) * 1000;
    const losses = [
      ['vloss', lossOf(seen)],
      ['aloss', lossOf(heard)],
    ] as const;
    return [
      `⇡${speedText(average('up'))} ⇣${speedText(average('down'))}`,
      width > 0 && height > 0 && `${width}×${height}${framesPerSecond > 0 ? `@${Math.round(framesPerSecond)}` : ''}`,
      delay > 0 && `${Math.round(delay)}ms${jitter > 0 ? ` ±${Math.round(jitter)}` : ''}`,
      ...losses.map(([name, loss]) => loss > 1 && `${name} ${Math.round(loss)}%`),
    ]
      .filter(Boolean)
      .join('  ');
  }

  private sent(name: string, figures: MediaFigures | undefined): number {
    return figures ? this.speed(name, figures.bytesSent ?? 0, figures.timestamp ?? 0) : 0;
  }

  private received(name: string, figures: MediaFigures | undefined): number {
    const { bytesReceived = 0, packetRate = 0, timestamp = 0 } = figures ?? {};
    return bytesReceived > 0 ? this.speed(name, bytesReceived, timestamp) : packetRate * USUAL_PACKET_BYTES * 8;
  }

  /** Bits a second. A counter that begins anew only sets a new start. */
  private speed(name: string, bytes: number, at: number): number {
    const before = this.counted.get(name);
    this.counted.set(name, { bytes, at });
    const seconds = before ? (at - before.at) / 1000 : 0;
    return before && seconds > 0 ? Math.max(0, ((bytes - before.bytes) * 8) / seconds) : 0;
  }
}

function speedText(bits: number): string {
  if (bits > 1_000_000) return `${(Math.round(bits / 100_000) / 10).toFixed(1)}M`;
  return bits > 1000 ? `${Math.round(bits / 1000)}k` : String(Math.round(bits));
}

/** Percent. */
function lossOf({ packetsLost = 0, packetsReceived = 0 }: MediaFigures = {}): number {
  const all = packetsReceived + packetsLost;
  return all > 0 ? (packetsLost / all) * 100 : 0;
}
