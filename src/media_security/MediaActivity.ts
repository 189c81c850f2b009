/*
 * Looks twice a second at the statistics of a peer connection and tells the agreement of a call
 * whether sealed media really arrive and open. Each look turns running totals into what is new
 * since the last one; follow() then moves the agreement between key-agreed and key-active, or
 * gives up on a call that has gone silent. When nothing has come by the tenth look, a diagnosis is
 * collected and emitted on the call. One instance serves one call: stop() is final.
 */
import { Belongings } from '../foundation/belongings';
import { textOf } from '../foundation/outsideInput';
import type { Call, MediaDiagnosis, ZrtpState } from '../nuvrartc/types';

const TICK_MS = 500;
/** Looks without an opened frame before the lock goes out: 2 s. */
const PAUSE_TICKS = 4;
/**
 * The first look comes at once, so the tenth comes 4.5 s after start().
 */
const STUCK_FROM_TICK = 10;
/** A call that is silent for a minute has ended without telling. */
const GIVE_UP_TICKS = 120;
/**
 * A getStats() that hangs holds later looks back this long; then a new one is tried.
 */
const SLOW_READ_MS = 5000;

type Report = Record<string, unknown> & { type: string };

/** The side of the agreement that the figures of the media decide on. */
export interface WatchedAgreement {
  state(): ZrtpState;
  isSending(): boolean;
  describe(): Pick<MediaDiagnosis, 'role' | 'negotiatedVersion' | 'sendersInstalled' | 'encryptedKinds' | 'continuity'>;
  /** What the other side seals is opened here. */
  proven(): void;
  paused(): void;
  gaveUp(): void;
}

/**
 * Keys alone prove nothing: looks whether sealed media arrive and can be opened. Packets only tell whether anything comes
 * at all.
 */
export class MediaActivity {
  mediaStuck = false;
  mediaStuckSnapshot: MediaDiagnosis | null = null;
  private readonly owned = new Belongings();
  private readonly packets = new Counter('packetsReceived');
  private readonly opened = new Counter('framesDecrypted');
  private isRunning = false;
  private ticks = 0;
  private readingSince = 0;
  private pause = 0;
  private silence = 0;
  /**
   * Stays true once packets have come while this side seals, so isStuck() is about calls that
   * never had media.
   */
  private hasFlowed = false;
  private readonly told = new Set<string>();

  constructor(
    private readonly call: Call,
    private readonly agreement: WatchedAgreement,
    private readonly log: (...values: unknown[]) => void,
  ) {}

  start(): void {
    // stop() does not reset isRunning, so a second start() does nothing, before or after it.
    if (this.isRunning) return;
    this.isRunning = true;
    this.owned.every(TICK_MS, () => void this.tick());
    void this.tick();
  }

  stop(): void {
    this.owned.release();
  }

  private async tick(): Promise<void> {
    // Counted before the early return: a look that is skipped still brings STUCK_FROM_TICK nearer.
    this.ticks += 1;
    const connection = this.call._pc;
    const now = Date.now();
    if (!this.owned.lasts || !connection || (this.readingSince && now - this.readingSince < SLOW_READ_MS)) return;
    this.readingSince = now;
    try {
      const reports = reportsIn(await connection.getStats());
      // The session may have been stopped during the read, and nothing may be told after that.
      if (!this.owned.lasts) return;
      this.follow(this.packets.news(reports), this.opened.news(reports));
      if (this.isStuck()) this.tellStuck(diagnose(connection, reports, this.agreement));
    } catch (error) {
      this.once('activity poller: pc.getStats() threw — pill cannot light until this clears:', error);
    } finally {
      // A read that was overtaken after 5 s must not clear the mark of the newer one.
      if (this.readingSince === now) this.readingSince = 0;
    }
  }

  private follow(packets: number, opened: number): void {
    const { agreement } = this;
    if (packets > 0 && agreement.isSending()) {
      this.hasFlowed = true;
      this.silence = 0;
      this.tellMoving();
    } else this.silence += 1;

    // The pause counts only while the state is key-active: 4 looks in a row without a new frame, 4
    // × 500 ms, put the lock out, and one opened frame sets the count back to 0.
    if (opened > 0 && agreement.isSending()) {
      this.pause = 0;
      if (agreement.state() === 'key-agreed') {
        this.log(`sealed media opened (Δframes=${opened}) -> key-active`);
        agreement.proven();
      }
    } else if (agreement.state() === 'key-active' && ++this.pause >= PAUSE_TICKS) {
      this.pause = 0;
      this.log('no inbound media for 2000ms -> key-agreed (pill off)');
      agreement.paused();
    }

    // Silence ends a call only after media had flowed; 120 looks of 500 ms make the 60 s. A call
    // that never had any is left to isStuck().
    if (!this.hasFlowed || this.silence < GIVE_UP_TICKS) return;
    this.log('safety-net: 60000ms of zero inbound media while in state=', agreement.state());
    agreement.gaveUp();
  }

  private isStuck(): boolean {
    const { agreement, hasFlowed, ticks } = this;
    return agreement.state() === 'key-agreed' && agreement.isSending() && !hasFlowed && ticks >= STUCK_FROM_TICK;
  }

  private tellStuck(snapshot: MediaDiagnosis): void {
    this.once('DIAGNOSTIC: 5000ms past key-agreed with no inbound RTP', this.agreement.describe());
    this.once('DIAGNOSTIC stats: iceConnectionState=', snapshot.iceConnectionState, ...snapshot.inboundLines);
    this.once('DIAGNOSTIC pairs:', ...snapshot.pairLines);
    this.mediaStuckSnapshot = snapshot;
    // Further stuck looks refresh the snapshot; the change itself is emitted once.
    if (this.mediaStuck) return void this.call.emit('zrtpMediaDiagUpdated', { snapshot });
    this.mediaStuck = true;
    this.call.emit('zrtpMediaStuckChanged', { stuck: true, snapshot });
  }

  private tellMoving(): void {
    if (!this.mediaStuck) return;
    this.mediaStuck = false;
    this.mediaStuckSnapshot = null;
    this.call.emit('zrtpMediaStuckChanged', { stuck: false, snapshot: null });
  }

  /**
   * Keyed by the line without its values: the same line is dropped the next time even when its
   * figures differ.
   */
  private once(line: string, ...values: unknown[]): void {
    if (this.told.has(line)) return;
    this.told.add(line);
    this.log(line, ...values);
  }
}

/** A figure that the reports of incoming media count up. */
class Counter {
  private readonly last = new Map<unknown, number>();

  constructor(private readonly name: string) {}

  /**
   * Totals of 50 and then 80 give news of 50 and 30. A total that falls counts as 0 and becomes
   * the new base.
   */
  news(reports: Report[]): number {
    let sum = 0;
    for (const report of reports) {
      if (report.type !== 'inbound-rtp') continue;
      // Reports without an id are told apart by their ssrc.
      const source = report['id'] ?? `ssrc=${String(report['ssrc'])}`;
      const count = number(report[this.name]);
      sum += Math.max(0, count - (this.last.get(source) ?? 0));
      this.last.set(source, count);
    }
    return sum;
  }
}

function reportsIn(stats: RTCStatsReport): Report[] {
  const reports: Report[] = [];
  stats.forEach((report: Report) => reports.push(report));
  return reports;
}

function diagnose(connection: RTCPeerConnection, reports: Report[], agreement: WatchedAgreement): MediaDiagnosis {
  const ofType = (type: string): Report[] => reports.filter((report) => report.type === type);
  const transports = ofType('transport');
  const inbound = ofType('inbound-rtp').map((report) => ({
    kind: textOr(report['kind'] ?? report['mediaType'], '?'),
    ssrc: numberOrNull(report['ssrc']),
    packetsReceived: number(report['packetsReceived']),
    bytesReceived: number(report['bytesReceived']),
    jitter: numberOrNull(report['jitter']),
    codec: textOf(report['codecId']),
  }));
  const pairs = ofType('candidate-pair').map((report) => ({
    id: textOr(report['id'], '?'),
    state: textOr(report['state'], '?'),
    nominated: report['nominated'] === true,
    bytesReceived: number(report['bytesReceived']),
    bytesSent: number(report['bytesSent']),
  }));
  return {
    capturedAt: Date.now(),
    ...agreement.describe(),
    iceConnectionState: connection.iceConnectionState ?? '?',
    inboundCount: inbound.length,
    transportBytesReceived: transports.reduce((sum, report) => sum + number(report['bytesReceived']), 0),
    selectedCandidatePairId:
      transports.map((report) => textOf(report['selectedCandidatePairId'])).findLast((id) => id !== null) ?? null,
    inbound,
    pairs,
    inboundLines: inbound.map(asLine),
    pairLines: pairs.map(asLine),
  };
}

/**
 * Gives, for example, {kind=audio ssrc=? packetsReceived=0}: what is null becomes a question mark.
 */
const asLine = (values: object): string =>
  `{${Object.entries(values)
    .map(([name, value]) => `${name}=${typeof value === 'boolean' ? (value ? 'yes' : 'no') : (value ?? '?')}`)
    .join(' ')}}`;

/**
 * What is no number counts as 0 here, so that sums and differences work; numberOrNull() keeps it
 * apart from a real 0.
 */
const number = (value: unknown): number => (typeof value === 'number' ? value : 0);
const numberOrNull = (value: unknown): number | null => (typeof value === 'number' ? value : null);
const textOr = (value: unknown, other: string): string => textOf(value) ?? other;
