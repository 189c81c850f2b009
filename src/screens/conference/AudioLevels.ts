import type { Belongings } from '../../foundation/belongings';

const SAMPLE_EVERY_MS = 200;
/** Smaller steps nobody sees. */
const STEP = 0.005;

/** In which level of the loudest sound a connection's report speaks of the user, or of others. */
type Side = 'own' | 'other';

/** How loud everybody is, 0 to 1. By participant id; the user by the conference's. */
export class AudioLevels {
  private readonly levels = new Map<string, number>();
  private readonly listeners = new Set<() => void>();
  private isReading = false;

  constructor(
    private readonly connections: () => Iterable<[id: string, connection: RTCPeerConnection, side: Side]>,
    owned: Belongings,
  ) {
    owned.every(SAMPLE_EVERY_MS, () => void this.sample());
  }

  readonly watch = (changed: () => void): (() => void) => {
    this.listeners.add(changed);
    return () => this.listeners.delete(changed);
  };

  of(id: string): number {
    return this.levels.get(id) ?? 0;
  }

  /** Nobody waits for a slow engine, and nothing is read that nobody looks at. */
  private async sample(): Promise<void> {
    if (this.isReading || this.listeners.size === 0) return;
    this.isReading = true;
    const read = await Promise.all(
      [...this.connections()].map(
        async ([id, connection, side]): Promise<[string, number]> => [
          id,
          await connection.getStats().then(
            (report) => levelIn(report, side),
            () => 0,
          ),
        ],
      ),
    );
    this.isReading = false;
    this.take(new Map(read));
  }

  private take(read: ReadonlyMap<string, number>): void {
    let hasMoved = false;
    for (const id of this.levels.keys()) if (!read.has(id)) hasMoved = this.levels.delete(id);
    for (const [id, raw] of read) {
      const before = this.of(id);
      const level = smoothed(before, raw);
      if (Math.abs(level - before) <= STEP) continue;
      this.levels.set(id, level);
      hasMoved = true;
    }
    if (hasMoved) for (const listener of this.listeners) listener();
  }
}

/** Rises at once and falls slowly, as an eye can follow. */
export function smoothed(before: number, raw: number): number {
  const scaled = Math.min(1, Math.sqrt(Math.max(0, raw)));
  return scaled > before ? scaled : 0.75 * before + 0.25 * scaled;
}

function levelIn(report: RTCStatsReport, side: Side): number {
  const found = new Map<string, number>();
  report.forEach(({ audioLevel, kind, mediaType, type }: Record<string, unknown>) => {
    if ((kind ?? mediaType) === 'audio' && typeof audioLevel === 'number') found.set(String(type), audioLevel);
  });
  return (side === 'other' ? found.get('inbound-rtp') : found.get('media-source') || found.get('outbound-rtp')) ?? 0;
}
