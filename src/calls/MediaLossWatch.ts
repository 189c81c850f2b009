import type { Belongings } from '../foundation/belongings';
import { timestampedLog } from '../foundation/log';
import type { Call } from '../nuvrartc/types';

const POLL_MS = 2000;
const LOST_AFTER_MS = 15_000;
/** Then the connection is asked again. */
const ANSWER_WITHIN_MS = 5000;

/** Watches whether anything still arrives on a call. */
export class MediaLossWatch {
  readonly stop: () => void;
  private packets = 0;
  private quietMs = 0;
  private askedMsAgo: number | null = null;

  /** `lost` is told at every look for as long as nothing arrives. */
  constructor(
    private readonly call: Pick<Call, 'id' | '_pc'>,
    owner: Pick<Belongings, 'every'>,
    private readonly lost: () => void,
  ) {
    this.note('armed');
    // Counted in looks: while the phone sleeps nobody looks, and nothing is lost by that.
    this.stop = owner.every(POLL_MS, () => void this.look());
  }

  private async look(): Promise<void> {
    this.quietMs += POLL_MS;
    if (this.askedMsAgo !== null) this.askedMsAgo += POLL_MS;
    if (!this.call._pc || (this.askedMsAgo !== null && this.askedMsAgo < ANSWER_WITHIN_MS)) return;
    this.askedMsAgo = 0;
    try {
      this.judge(packetsIn(await this.call._pc.getStats()));
    } catch {
      // The next look may get an answer.
    } finally {
      this.askedMsAgo = null;
    }
  }

  private judge(packets: number): void {
    const wasLost = this.quietMs > LOST_AFTER_MS;
    if (packets > this.packets) {
      if (wasLost) this.note('media flows again');
      this.packets = packets;
      this.quietMs = 0;
      return;
    }
    if (this.quietMs < LOST_AFTER_MS) return;
    if (this.quietMs < LOST_AFTER_MS + POLL_MS) this.note('nothing has arrived for', this.quietMs, 'ms');
    this.lost();
  }

  private note(...values: unknown[]): void {
    timestampedLog('[call] [media-loss]', this.call.id, ...values);
  }
}

function packetsIn(report: RTCStatsReport): number {
  let packets = 0;
  report.forEach((entry: { type: string; packetsReceived?: number }) => {
    if (entry.type === 'inbound-rtp') packets += entry.packetsReceived ?? 0;
  });
  return packets;
}
