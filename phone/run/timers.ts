import type { Timers } from '../../src/platform/timers';

/** Longer delays overflow in `setTimeout` and would fire at once. */
const LONGEST_DELAY_MS = 2 ** 31 - 1;

/** On the ordinary timers of wherever this runs: in the timers' worker, or in Node.js under a clock that tests move. */
export function ordinaryTimers(over?: AbortSignal): Timers {
  const running = new Map<number, ReturnType<typeof setTimeout>>();
  let last = 0;
  over?.addEventListener('abort', () => {
    for (const timer of running.values()) clearTimeout(timer);
    running.clear();
  });

  function wait(id: number, ms: number, run: () => void): void {
    if (over?.aborted) return; // what a dead app still begins must not wake it up
    const now = Math.min(ms, LONGEST_DELAY_MS);
    running.set(
      id,
      setTimeout(() => (ms > now ? wait(id, ms - now, run) : run()), now),
    );
  }

  return {
    after(ms, run) {
      const id = ++last;
      wait(id, ms, () => {
        running.delete(id);
        run();
      });
      return id;
    },
    every(ms, run) {
      const id = ++last;
      const again = (): void => {
        wait(id, ms, again); // first, so that `run` may cancel it
        run();
      };
      wait(id, ms, again);
      return id;
    },
    cancel(id) {
      if (id === null || id === undefined) return;
      clearTimeout(running.get(id));
      running.delete(id);
    },
  };
}
