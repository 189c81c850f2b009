/*
 * Turns the statistics records of a call into the figures that gauges show. A first subscriber
 * attaches take to the statistics; take updates the record's own connection, averages the rates of
 * all connections over a window, replaces shown and tells the listeners. Much that a record lacks
 * is carried over from the figures before. ofGauge hands out the same CallFigures for the same
 * call, so views can come and go without losing history.
 */
import type { AnyCall, MediaStats, StatsRecord, StreamStats } from '../nuvrartc/types';
import { type CodecMeta, pickMeta } from './codecFeatures';

/**
 * Serves twice: how long a total stays in the mean, and after what silence a connection is
 * dropped.
 */
const WINDOW_MS = 15_000;
const LOSS_WINDOW_MS = 5500;
/**
 * A packet is taken as 1200 bytes where no byte count is there: 50 packets a second make 480,000
 * bits.
 */
const PACKET_BITS = 1200 * 8;

/** What a gauge shows. Rates in bits a second, sizes in pixels. */
export interface Figures {
  up: number;
  down: number;
  /** Milliseconds. */
  rtt: number;
  /** Percent, of the last seconds. */
  loss: number;
  /** Percent, since the beginning; null where nothing has come. */
  audioLoss: number | null;
  videoLoss: number | null;
  /** Milliseconds. */
  jitter: number;
  audioCodec: string;
  audioMeta: CodecMeta | null;
  videoIn: VideoFigures;
  videoOut: VideoFigures;
  hasVideo: boolean;
  hasData: boolean;
}

export interface VideoFigures {
  codec: string;
  meta: CodecMeta | null;
  width: number;
  height: number;
  fps: number;
}

const noVideo: VideoFigures = { codec: '', meta: null, width: 0, height: 0, fps: 0 };
/**
 * Shared as the start of each CallFigures, so it must not be written to; show puts a new object in
 * its place.
 */
const nothing: Figures = {
  up: 0,
  down: 0,
  rtt: 0,
  loss: 0,
  audioLoss: null,
  videoLoss: null,
  jitter: 0,
  audioCodec: '',
  audioMeta: null,
  videoIn: noVideo,
  videoOut: noVideo,
  hasVideo: false,
  hasData: false,
};

interface Rates {
  up: number;
  down: number;
  video: number;
}

/**
 * The rates are those of the latest record. Counters keep the last byte count under a stream's
 * name, such as "aUp", and losses the recent readings of the voice.
 */
interface Connection extends Rates {
  counters: Map<string, { bytes: number; ts: number }>;
  losses: { ts: number; received: number; lost: number }[];
  ts: number;
}

const mean = (values: readonly number[]): number =>
  values.length > 0 ? values.reduce((sum, value) => sum + value, 0) / values.length : 0;

/** The figures of one call: they outlive the views that show them. */
export class CallFigures {
  shown = nothing;
  /** What a tap has chosen, for as long as the call lasts. */
  dialMode: 'rtt' | 'speed' = 'rtt';
  private readonly connections = new Map<string, Connection>();
  private history: (Rates & { ts: number })[] = [];
  private readonly listeners = new Set<() => void>();

  constructor(
    private readonly statistics: AnyCall['statistics'],
    private readonly highestRate: number,
  ) {}

  /**
   * Gives the same object until show replaces it. Together with subscribe this is the shape that
   * React's useSyncExternalStore asks for, which compares by reference.
   */
  readonly read = (): Figures => this.shown;

  readonly subscribe = (listener: () => void): (() => void) => {
    // Attached with the first listener and detached after the last. take is an arrow field, so on
    // and off get the same function and this stays bound.
    if (this.listeners.size === 0) this.statistics.on('stats', this.take);
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
      if (this.listeners.size === 0) this.statistics.off('stats', this.take);
    };
  };

  toggleDial(): void {
    this.dialMode = this.dialMode === 'rtt' ? 'speed' : 'rtt';
    // The figures are unchanged but the object is new, so that a listener comparing references
    // notices the other dial.
    this.show({ ...this.shown });
  }

  readonly take = ({ connectionId, data, peerId }: StatsRecord): void => {
    const now = Date.now();
    const { audio, connection: way, video } = data;
    // Records that name neither connection nor peer share one entry.
    const id = connectionId || peerId || 'default';
    const known = this.connections.get(id) ?? { up: 0, down: 0, video: 0, counters: new Map(), losses: [], ts: 0 };
    this.connections.set(id, known);
    const rate = (name: string, streams: readonly StreamStats[], bytes: 'bytesSent' | 'bytesReceived'): number =>
      this.rateOf(known, name, streams[0], bytes);
    const [audioUp, videoUp] = [rate('aUp', audio.outbound, 'bytesSent'), rate('vUp', video.outbound, 'bytesSent')];
    const audioDown = rate('aDown', audio.inbound, 'bytesReceived');
    const videoDown = rate('vDown', video.inbound, 'bytesReceived');
    // The time must be set before averages runs: a new connection starts with ts 0 and would be
    // dropped there as long silent.
    Object.assign(known, { up: audioUp + videoUp, down: audioDown + videoDown, video: videoUp + videoDown, ts: now });
    // Comes before recentLoss, which reads the list that is extended here.
    noteLosses(known, audio, now);
    const rates = this.averages(now);
    const before = this.shown;
    const loss = this.recentLoss();
    const [heard, seen] = [audio.inbound[0], video.inbound[0]];
    const rtt = roundTripOf(way) ?? before.rtt;
    // Jitter comes in seconds, the picture's before the voice's: 0.003 is shown as 3. The two
    // losses are not carried over, so they turn null when the stream is gone, while hasData stays
    // true once it was.
    this.show({
      up: rates.up,
      down: rates.down,
      rtt,
      loss,
      audioLoss: lossOf(heard),
      videoLoss: lossOf(seen),
      jitter: (seen?.jitter || heard?.jitter || 0) * 1000,
      audioCodec: codecOf(heard) || codecOf(audio.outbound[0]) || before.audioCodec,
      audioMeta: pickMeta(heard) ?? pickMeta(audio.outbound[0]) ?? before.audioMeta,
      videoIn: videoOf(seen, before.videoIn),
      videoOut: videoOf(video.outbound[0], before.videoOut),
      hasVideo: rates.video > 1000,
      hasData: before.hasData || rtt > 0 || loss > 0 || rates.up > 0 || rates.down > 0,
    });
  };

  private show(figures: Figures): void {
    // Replaced before the listeners run, so that read gives them the new figures.
    this.shown = figures;
    for (const listener of this.listeners) listener();
  }

  /** A counter that went back has started anew. */
  private rateOf(
    { counters }: Connection,
    name: string,
    stream: StreamStats | undefined,
    counter: 'bytesSent' | 'bytesReceived',
  ): number {
    if (!stream) return 0;
    const bytes = stream[counter];
    // Without bytes the rate comes from bitrate, taken as thousands of bits, or else from the
    // packets.
    if (!bytes) return stream.bitrate ? stream.bitrate * 1000 : stream.packetRate * PACKET_BITS;
    const before = counters.get(name);
    // Stored before the checks, so a counter that started anew is already the base for the next
    // reading.
    counters.set(name, { bytes, ts: stream.timestamp });
    // The first reading and one with no later timestamp give 0 as well, which also keeps the
    // division below from a zero span.
    if (!before || stream.timestamp <= before.ts || bytes < before.bytes) return 0;
    // Timestamps are in milliseconds: from 1000 to 5000 bytes within 1000 ms is 32,000 bits a
    // second.
    const rate = ((bytes - before.bytes) * 8) / ((stream.timestamp - before.ts) / 1000);
    // A rate above the limit is thrown away as 0, not cut down to the limit.
    return rate <= this.highestRate ? rate : 0;
  }

  private averages(now: number): Rates {
    const total = { up: 0, down: 0, video: 0 };
    for (const [id, one] of this.connections) {
      // A Map allows deleting while it is walked. A connection heard within the window adds its
      // latest rates, even if this record came from another one.
      if (now - one.ts > WINDOW_MS) this.connections.delete(id);
      else for (const name of ['up', 'down', 'video'] as const) total[name] += one[name];
    }
    // Each record adds one total of all connections, and each total weighs the same: 0, 0, 32,000
    // and 64,000 average to 24,000.
    this.history = [...this.history, { ...total, ts: now }].filter(({ ts }) => now - ts < WINDOW_MS);
    const over = (name: keyof Rates): number => mean(this.history.map((rates) => rates[name]));
    return { up: over('up'), down: over('down'), video: over('video') };
  }

  /** Of all connections together: in a room there is one for each speaker. */
  private recentLoss(): number {
    let [received, lost] = [0, 0];
    for (const { losses } of this.connections.values()) {
      // The counters run from the beginning, so the difference between the oldest and newest
      // reading is what came within the window. Two connections with 90 received and 10 lost each
      // give 20 of 200, or 10%.
      const [first, last] = [losses[0], losses.at(-1)];
      if (!first || !last) continue;
      // A counter that went back counts as 0 and takes nothing from the other connections.
      received += Math.max(0, last.received - first.received);
      lost += Math.max(0, last.lost - first.lost);
    }
    return received + lost > 0 ? (lost / (received + lost)) * 100 : 0;
  }
}

function noteLosses(connection: Connection, { inbound: [heard] }: MediaStats, now: number): void {
  const reading = heard && { ts: now, received: heard.packetsReceived ?? 0, lost: heard.packetsLost ?? 0 };
  // The filter runs even when no voice stream is there, so old readings still expire.
  connection.losses = [...connection.losses, ...(reading ? [reading] : [])].filter(
    ({ ts }) => now - ts <= LOSS_WINDOW_MS,
  );
}

function roundTripOf({
  currentRoundTripTime,
  responsesReceived,
  totalRoundTripTime,
}: StatsRecord['data']['connection']): number | null {
  // Seconds become milliseconds. Where the current value is missing or 0, the mean of all
  // responses serves: 1.2 s over 20 responses is 60 ms.
  if (currentRoundTripTime) return currentRoundTripTime * 1000;
  return responsesReceived && totalRoundTripTime !== undefined ? (totalRoundTripTime / responsesReceived) * 1000 : null;
}

function lossOf(stream: StreamStats | undefined): number | null {
  if (!stream) return null;
  const { packetsLost = 0, packetsReceived = 0 } = stream;
  // A stream without packets has lost 0%, unlike a missing stream, which has null.
  return packetsLost + packetsReceived > 0 ? (packetsLost / (packetsReceived + packetsLost)) * 100 : 0;
}

const codecOf = (stream: StreamStats | undefined): string => stream?.mimeType ?? stream?.codec ?? '';

/**
 * Zero and missing both keep the last known value, so a pause in the picture does not blank its
 * size or codec.
 */
function videoOf(stream: StreamStats | undefined, before: VideoFigures): VideoFigures {
  return {
    codec: codecOf(stream) || before.codec,
    meta: pickMeta(stream) ?? before.meta,
    width: stream?.frameWidth || before.width,
    height: stream?.frameHeight || before.height,
    fps: stream?.framesPerSecond || before.fps,
  };
}

/** Both gauges keep figures of their own: what is too much for a voice is not for pictures. */
const ofGauge = (highestRate: number): ((call: AnyCall) => CallFigures) => {
  // Weak keys let the figures go together with their call.
  const known = new WeakMap<AnyCall, CallFigures>();
  return (call) => {
    const figures = known.get(call) ?? new CallFigures(call.statistics, highestRate);
    known.set(call, figures);
    return figures;
  };
};

/**
 * Two separate stores: the same call has different figures, history and dial mode in each. The
 * number is the highest rate that is believed.
 */
export const networkFigures = ofGauge(25_000_000);
export const audioFigures = ofGauge(5_000_000);
