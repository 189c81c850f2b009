import type { Subscription } from '../src/platform/subscription';
import type { Run } from './Run';

/** Listeners of one event. Those of a run of the app leave with it, and what they throw is the app's own error. */
export class Listeners<Payload> {
  private readonly heard = new Set<(payload: Payload) => void>();

  add(run: Run, listener: (payload: Payload) => void): Subscription {
    if (run.over.aborted) return { remove: () => undefined };
    const guarded = (payload: Payload): void => {
      try {
        listener(payload);
      } catch (error) {
        run.reportError(error);
      }
    };
    const remove = (): void => {
      this.heard.delete(guarded);
      run.over.removeEventListener('abort', remove);
    };
    this.heard.add(guarded);
    run.over.addEventListener('abort', remove);
    return { remove };
  }

  tell(payload: Payload): void {
    for (const listener of Array.from(this.heard)) if (this.heard.has(listener)) listener(payload);
  }
}
