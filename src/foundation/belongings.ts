import { phone } from '../platform/phone';
import type { Subscription } from '../platform/subscription';

/**
 * What someone has opened and must close: listeners and timers. Released once, newest first; whatever is added later is
 * given back at once.
 */
export class Belongings {
  private readonly ends = new Set<() => void>();
  private released = false;

  /** Whoever has waited for something asks this before going on. */
  get lasts(): boolean {
    return !this.released;
  }

  add(thing: Subscription | (() => void)): void {
    const end = typeof thing === 'function' ? thing : () => thing.remove();
    if (this.released) end();
    else this.ends.add(end);
  }

  /** Answers a way to stop waiting. */
  after(ms: number, run: () => void): () => void {
    if (this.released) return () => undefined;
    const timer = phone.timers.after(ms, () => {
      this.ends.delete(cancel);
      run();
    });
    const cancel = (): void => {
      this.ends.delete(cancel);
      phone.timers.cancel(timer);
    };
    this.ends.add(cancel);
    return cancel;
  }

  /** Answers a way to stop. */
  every(ms: number, run: () => void): () => void {
    if (this.released) return () => undefined;
    const timer = phone.timers.every(ms, run);
    const cancel = (): void => {
      this.ends.delete(cancel);
      phone.timers.cancel(timer);
    };
    this.ends.add(cancel);
    return cancel;
  }

  release(): void {
    this.released = true;
    const ends = [...this.ends].reverse();
    this.ends.clear();
    for (const end of ends) end();
  }
}

/** Keeps nothing: whoever adds something is given it back at once. */
export function endedBelongings(): Belongings {
  const ended = new Belongings();
  ended.release();
  return ended;
}
