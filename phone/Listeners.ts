import type { Subscription } from '../src/platform/subscription';
import { guarded } from './guarded';
import type { Run } from './Run';

/** Listeners of one event. Those of a run of the app leave with it. */
export class Listeners<Payload> {
  private readonly heard = new Set<(payload: Payload) => void>();

  add(run: Run, listener: (payload: Payload) => void): Subscription {
    const own = guarded(run, listener);
    const remove = (): void => {
      this.heard.delete(own);
      run.over.removeEventListener('abort', remove);
    };
    this.heard.add(own);
    run.over.addEventListener('abort', remove);
    return { remove };
  }

  get isHeard(): boolean {
    return this.heard.size > 0;
  }

  tell(payload: Payload): void {
    for (const listener of Array.from(this.heard)) if (this.heard.has(listener)) listener(payload);
  }
}
