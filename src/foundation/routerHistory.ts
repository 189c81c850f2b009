import type { Subscription } from '../platform/subscription';

/** Where the user is in this run of the app. */
class RouterHistory {
  path = '/';
  private readonly listeners = new Set<() => void>();

  push(path: string): void {
    this.path = path;
    for (const moved of this.listeners) moved();
  }

  listen(moved: () => void): Subscription {
    this.listeners.add(moved);
    return { remove: () => void this.listeners.delete(moved) };
  }
}

export const routerHistory = new RouterHistory();
