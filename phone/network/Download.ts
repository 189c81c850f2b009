import type { DownloadEvents, DownloadTask } from '../../src/platform/http';
import { guarded } from '../guarded';
import type { Run } from '../Run';

type Tell = (events: DownloadEvents) => void;

/** A file on its way. Its end waits for somebody who hears it, perhaps in the next run of the app. */
export class Download {
  private readonly stopped = new AbortController();
  private readonly listeners = new Set<DownloadEvents>();
  private end: Tell | null = null;
  constructor(
    readonly id: string,
    /** Called once, when nobody needs the download any more. */
    private readonly forget: () => void,
  ) {}

  get over(): AbortSignal {
    return this.stopped.signal;
  }

  tell(say: Tell): void {
    for (const listener of this.listeners) say(listener);
  }

  finish(say: Tell): void {
    if (this.over.aborted) return;
    this.end = say;
    if (this.listeners.size === 0) return;
    this.tell(say);
    this.forget();
  }

  taskFor(run: Run): DownloadTask {
    return {
      id: this.id,
      listen: ({ begin, progress, done, error }) => {
        const own: DownloadEvents = {
          begin: guarded(run, begin),
          progress: guarded(run, progress),
          done: guarded(run, done),
          error: guarded(run, error),
        };
        const remove = (): void => void this.listeners.delete(own);
        this.listeners.add(own);
        run.over.addEventListener('abort', remove, { once: true });
        const { end } = this;
        if (end) queueMicrotask(() => this.finish(end));
        return { remove };
      },
      stop: () => {
        this.stopped.abort(new Error('The download was stopped'));
        this.forget();
      },
    };
  }
}
