import type { Belongings } from '../../foundation/belongings';

/** Nobody waits longer for a place, even if no picture comes. */
const WARM_UP_MS = 5000;
/** A picture that has stopped keeps its place for so long. */
const GRACE_MS = 30_000;

interface MatrixOptions {
  /** Who was chosen to be seen stays, whatever their line does. */
  isPinned(id: string): boolean;
  changed(): void;
}

/** Who has a place among the pictures. Places come and go slowly, so that the screen does not flicker with the network. */
export class VideoMatrix {
  /** Participant ids, in the order in which they got their places. */
  occupants: readonly string[] = [];
  /** Those whose picture has stopped. */
  degraded: ReadonlySet<string> = new Set();
  /** By participant id: ways to stop a warm-up or a period of grace. */
  private readonly waits = new Map<string, () => void>();

  constructor(
    private readonly owned: Belongings,
    private readonly options: MatrixOptions,
  ) {}

  awaitArrival(id: string): void {
    console.log('[conference] [matrix-inertia] arrival warmup armed for', id, '(', WARM_UP_MS, 'ms)');
    this.wait(id, WARM_UP_MS, () => this.admit(id, 'arrival-timer'));
  }

  admit(id: string, reason: string): void {
    if (this.occupants.includes(id)) return;
    this.stopWaiting(id);
    this.occupants = [...this.occupants, id];
    console.log('[conference] [matrix-inertia] +admit', id, 'reason=', reason, 'matrix-count', this.occupants.length);
    this.options.changed();
  }

  remove(id: string, reason: string): void {
    this.stopWaiting(id);
    if (!this.occupants.includes(id)) return;
    this.occupants = this.occupants.filter((one) => one !== id);
    this.degraded = without(this.degraded, id);
    console.log('[conference] [matrix-inertia] -remove', id, 'reason=', reason, 'matrix-count', this.occupants.length);
    this.options.changed();
  }

  pictureStopped(id: string): void {
    if (!this.occupants.includes(id)) return;
    this.degraded = new Set([...this.degraded, id]);
    console.log('[conference] [matrix-inertia] degrade', id);
    if (this.options.isPinned(id)) this.stopWaiting(id);
    else this.wait(id, GRACE_MS, () => this.remove(id, 'degrade-grace-expired'));
    this.options.changed();
  }

  /** Also who has lost their place meanwhile is seen again. */
  pictureMoves(id: string): void {
    this.stopWaiting(id);
    if (this.degraded.has(id)) console.log('[conference] [matrix-inertia] recover', id);
    this.degraded = without(this.degraded, id);
    this.admit(id, 'recovered');
    this.options.changed();
  }

  private wait(id: string, ms: number, end: () => void): void {
    this.stopWaiting(id);
    this.waits.set(id, this.owned.after(ms, end));
  }

  private stopWaiting(id: string): void {
    this.waits.get(id)?.();
    this.waits.delete(id);
  }
}

const without = (ids: ReadonlySet<string>, gone: string): ReadonlySet<string> =>
  new Set([...ids].filter((id) => id !== gone));
