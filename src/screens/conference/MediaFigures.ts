import type { ParsedStats, StreamStats } from '../../nuvrartc/types';

/** How one connection does. */
export interface LineFigures {
  /** Whole kilobits a second. */
  audioRate: number;
  videoRate: number;
  /** Whole milliseconds, there and back. */
  latency: number | null;
  /** Whole percent since the connection began; 100 when nothing has come at all. */
  loss: number;
}

/** On a bad line. */
const STALLED_AFTER_MS = 20_000;
/** A camera that is off sends nothing, while a muted microphone sends silence. */
const OFF_AFTER_MS = 3000;

interface FiguresOptions {
  /** Whether the room is asked for somebody's picture. */
  isReceived(id: string): boolean;
  changed(stopped: string[], moving: string[]): void;
  now?(): number;
}

interface Watched {
  picture: number;
  sound: number;
  movedAt: number;
  /** Null while no sound comes. */
  heardSince: number | null;
}

/** How everybody's line does, and whose picture has stopped. By participant id; the user's own by the conference's. */
export class MediaFigures {
  readonly lines = new Map<string, LineFigures>();
  stalled: ReadonlySet<string> = new Set();
  private readonly pictures = new Map<string, Watched>();
  private readonly now: () => number;

  constructor(private readonly options: FiguresOptions) {
    this.now = options.now ?? Date.now;
  }

  read(id: string, stats: ParsedStats, isOwn: boolean): void {
    this.lines.set(id, isOwn ? sent(stats) : received(stats));
    if (isOwn) return;
    this.look(id, sum(stats.video.inbound, 'bytesReceived'), sum(stats.audio.inbound, 'bytesReceived'));
  }

  forget(id: string): void {
    this.lines.delete(id);
    this.pictures.delete(id);
    if (this.stalled.has(id)) this.stalled = new Set([...this.stalled].filter((one) => one !== id));
  }

  /** Called every second. */
  findStalled(): void {
    const now = this.now();
    const stalled = new Set([...this.pictures].filter(([, watched]) => hasStopped(watched, now)).map(([id]) => id));
    const stopped = [...stalled].filter((id) => !this.stalled.has(id));
    const moving = [...this.stalled].filter((id) => !stalled.has(id));
    if (stopped.length + moving.length === 0) return;
    this.stalled = stalled;
    this.options.changed(stopped, moving);
  }

  /** A picture that nobody has asked for does not stand still, and gets its time anew when it is wanted again. */
  private look(id: string, picture: number, sound: number): void {
    const known = this.pictures.get(id);
    if (!known && picture === 0) return;
    const now = this.now();
    const isStill = known && picture <= known.picture && this.options.isReceived(id);
    this.pictures.set(id, {
      picture,
      sound,
      movedAt: isStill ? known.movedAt : now,
      heardSince: known && sound > known.sound ? (known.heardSince ?? now) : null,
    });
  }
}

const hasStopped = ({ heardSince, movedAt }: Watched, now: number): boolean =>
  now - movedAt > STALLED_AFTER_MS || (heardSince !== null && now - Math.max(movedAt, heardSince) > OFF_AFTER_MS);

const sum = (streams: readonly StreamStats[], name: keyof StreamStats): number =>
  streams.reduce((total, stream) => total + (Number(stream[name]) || 0), 0);

function received({ audio, connection, remote, video }: ParsedStats): LineFigures {
  const streams = [...audio.inbound, ...video.inbound];
  const [packets, lost] = [sum(streams, 'packetsReceived'), sum(streams, 'packetsLost')];
  return {
    audioRate: Math.floor(sum(audio.inbound, 'bitrate')),
    videoRate: Math.floor(sum(video.inbound, 'bitrate')),
    latency: latencyIn(connection, remote),
    loss: packets > 0 ? Math.max(0, Math.floor((100 * lost) / packets)) : 100,
  };
}

function sent({ audio, connection, remote, video }: ParsedStats): LineFigures {
  const packets = sum([...audio.outbound, ...video.outbound], 'packetsSent');
  return {
    audioRate: Math.floor(sum(audio.outbound, 'bitrate')),
    videoRate: Math.floor(sum(video.outbound, 'bitrate')),
    latency: latencyIn(connection, remote),
    loss: packets > 0 ? 0 : 100,
  };
}

function latencyIn(connection: ParsedStats['connection'], remote: ParsedStats['remote']): number | null {
  const told = [...remote.audio.inbound, ...remote.video.inbound].find(({ roundTripTime }) => roundTripTime);
  const seconds = connection.currentRoundTripTime ?? told?.roundTripTime;
  return seconds === undefined ? null : Math.ceil(1000 * seconds);
}
