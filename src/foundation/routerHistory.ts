import type { Subscription } from '../platform/subscription';

/** Where the user has been in this run of the app, newest last. Nothing of it is stored. */
class RouterHistory {
  private readonly entries = ['/'];
  private readonly listeners = new Set<() => void>();

  get path(): string {
    return this.entries.at(-1)!;
  }

  push(path: string): void {
    this.entries.push(path);
    for (const moved of this.listeners) moved();
  }

  listen(moved: () => void): Subscription {
    this.listeners.add(moved);
    return { remove: () => void this.listeners.delete(moved) };
  }
}

export const routerHistory = new RouterHistory();
