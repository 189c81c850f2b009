import type { Timers } from '../../src/platform/timers';
import type { TimerOrder } from './timers.worker';

/** Timed in a worker: in a hidden tab the page's own timers fall to one a second, and later to one a minute. */
export function workerTimers(): Timers {
  const worker = new Worker(new URL('./timers.worker.ts', import.meta.url), { type: 'module', name: 'timers' });
  const runs = new Map<number, () => void>();
  let last = 0;

  worker.addEventListener('message', ({ data: id }: MessageEvent<number>) => runs.get(id)?.());
  const order = (given: TimerOrder): void => worker.postMessage(given);

  return {
    after(ms, run) {
      const id = ++last;
      runs.set(id, () => {
        runs.delete(id);
        run();
      });
      order({ id, kind: 'after', ms });
      return id;
    },
    every(ms, run) {
      const id = ++last;
      runs.set(id, run);
      order({ id, kind: 'every', ms });
      return id;
    },
    cancel(id) {
      if (id === null || id === undefined || !runs.delete(id)) return;
      order({ id, kind: 'cancel' });
    },
  };
}
