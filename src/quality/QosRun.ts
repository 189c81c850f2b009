import { phone } from '../platform/phone';
import { clientResults } from './clientResults';
import { type MediaVerdict, StallWatch } from './mediaFault';
import { buildMediaPlane } from './mediaPlane';
import {
  type AudioCounters,
  type MediaState,
  type QosSample,
  type Reading,
  readConnection,
  sampleOf,
} from './mediaState';

const TICK_MS = 5000;
const FIRST_VERDICT_MS = 3000;
/** Until then, nothing has to have come back. */
const EARLY_MS = 2500;
const MOST_FAILURES = 3;
/** Less of a call says nothing about it. */
const SHORTEST_SAMPLE_MS = 1000;

export interface QosSnapshot extends QosSample {
  capturedAt: number;
  local: string;
  remote: string;
}

const log = (...values: unknown[]): void => console.log('[qos]', ...values);
/** A line that is gone may come back. */
const isDead = ({ connectionState, iceConnectionState }: RTCPeerConnection): boolean =>
  [connectionState, iceConnectionState].some((state) => state === 'closed' || state === 'failed');

/** Measures one call, from its first to its last moment, and writes under its id alone. */
export class QosRun {
  /** The figures of the last tick. */
  snapshot: QosSnapshot | null = null;
  private readonly startedAt = Date.now();
  private readonly stalls = new StallWatch();
  private readonly ticks: number;
  private readonly firstVerdict: number;
  private before: AudioCounters | null = null;
  private way: MediaState | null = null;
  private ends = { local: 'unknown', remote: 'unknown' };
  private failures = 0;
  private isOver = false;

  constructor(
    readonly callId: string,
    private readonly pc: RTCPeerConnection,
  ) {
    this.ticks = phone.timers.every(TICK_MS, () => void this.tick());
    this.firstVerdict = phone.timers.after(FIRST_VERDICT_MS, () => void this.lookFirst());
    void this.greet();
  }

  /** The connection still answers with its last figures when it is closed. */
  stop(): void {
    if (this.isOver) return;
    this.isOver = true;
    this.snapshot = null;
    phone.timers.cancel(this.ticks);
    phone.timers.cancel(this.firstVerdict);
    log('DISCONNECT', `callid=${this.callId}`);
    this.read().then(
      (reading) => {
        const { audio } = reading;
        if (!audio || !this.before || audio.tsMs - this.before.tsMs >= SHORTEST_SAMPLE_MS) this.sample(reading);
        this.judge(reading);
        this.draw(reading);
      },
      (error: Error) => clientResults.noteFailure(this.callId, error),
    );
  }

  private get age(): number {
    return Date.now() - this.startedAt;
  }

  private async read(): Promise<Reading> {
    const reading = await readConnection(this.pc);
    for (const side of ['local', 'remote'] as const) if (reading[side] !== 'unknown') this.ends[side] = reading[side];
    const { state } = reading;
    if (state.pairState !== 'none') this.way = state;
    // Who has hung up still knows the packets, but often not the way that they took.
    else if (this.way && state.iceState === 'closed') {
      const { dtlsState, pairState, srtpCipher } = this.way;
      return { ...reading, state: { ...state, dtlsState, pairState, srtpCipher } };
    }
    return reading;
  }

  private async greet(): Promise<void> {
    await this.read().catch(() => undefined);
    log('CONNECT', this.ends.local, '<->', this.ends.remote, `callid=${this.callId}`);
  }

  private async lookFirst(): Promise<void> {
    if (this.isOver || isDead(this.pc)) return;
    const reading = await this.read().catch((error: Error) => log(`VERDICT error=${error.message}`));
    if (!reading || this.isOver) return;
    this.judge(reading);
    this.draw(reading);
  }

  private async tick(): Promise<void> {
    if (isDead(this.pc)) {
      const { connectionState, iceConnectionState } = this.pc;
      log(
        `pc terminal (connectionState=${connectionState} iceConnectionState=${iceConnectionState}) — stopping sampler`,
      );
      return this.stop();
    }
    try {
      const reading = await this.read();
      if (this.isOver) return;
      const sample = this.sample(reading);
      this.judge(reading);
      this.snapshot = { capturedAt: Date.now(), ...this.ends, ...sample };
      this.failures = 0;
    } catch (error) {
      log(`STATS error=${(error as Error).message}`);
      this.failures += 1;
      if (this.failures < MOST_FAILURES || this.isOver) return;
      log('STATS', this.failures, 'consecutive errors — stopping sampler');
      this.stop();
    }
  }

  private sample(reading: Reading): QosSample {
    const sample = sampleOf(reading, this.before);
    this.before = reading.audio ?? this.before;
    const { concealPct, jbDelayMs, jbFlushesDelta, lossIn, lossOut, ppsRecv, rttMs } = sample;
    log(
      `STATS ${this.ends.local} <-> ${this.ends.remote} pps_recv=${ppsRecv} loss_out=${lossOut}% loss_in=${lossIn}%`,
      `conceal=${concealPct}% jb_delay=${jbDelayMs}ms jb_flushes=${jbFlushesDelta} rtt=${rttMs}ms callid=${this.callId}`,
    );
    clientResults.storeClientSnapshot(this.callId, sample);
    return sample;
  }

  private judge({ state }: Reading): void {
    const { age } = this;
    const verdict = this.stalls.judge(state, age, age < EARLY_MS);
    clientResults.storeClientResult(this.callId, state, verdict);
    const { packetsReceived, packetsSent } = state;
    if (age < EARLY_MS && verdict.domain === 'SERVER' && packetsReceived === 0 && packetsSent > 0) return;
    this.note(state, verdict, age);
  }

  private note(state: Reading['state'], { domain, reason }: MediaVerdict, age: number): void {
    const { bytesReceived, bytesSent, dtlsState, iceState, packetsReceived, packetsSent, pairState } = state;
    log(
      `VERDICT domain=${domain} ice=${pairState}/${iceState} dtls=${dtlsState}${state.srtpCipher ? `(srtp=${state.srtpCipher})` : ''}`,
      `sent=${packetsSent}p/${bytesSent}b recv=${packetsReceived}p/${bytesReceived}b rtt=${state.rttMs}ms`,
      `age=${Math.round(age / 1000)}s :: ${reason}`,
    );
  }

  private draw({ state }: Reading): void {
    const { age } = this;
    for (const line of buildMediaPlane(state, this.callId, age, age < EARLY_MS)) log(line);
  }
}
