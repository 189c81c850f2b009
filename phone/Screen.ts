import type { PhoneView } from './PhoneView';

/** Holds what the phone shows, and tells the page around it about every change. */
export class Screen {
  private readonly watchers = new Set<() => void>();
  constructor(private shown: PhoneView) {}

  get view(): PhoneView {
    return this.shown;
  }

  change(change: Partial<PhoneView>): void {
    this.shown = { ...this.shown, ...change };
    for (const watcher of Array.from(this.watchers)) watcher();
  }

  watch(changed: () => void): () => void {
    this.watchers.add(changed);
    return () => void this.watchers.delete(changed);
  }
}
