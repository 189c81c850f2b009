import type { Subscription } from '../../src/platform/subscription';

/** Whoever listens hears how far something is. */
export class Progress<Report> {
  private readonly heard = new Set<(report: Report) => void>();

  add(listener: (report: Report) => void): Subscription {
    const own = (report: Report): void => listener(report);
    this.heard.add(own);
    return { remove: () => void this.heard.delete(own) };
  }

  tell(report: Report): void {
    for (const listener of Array.from(this.heard)) listener(report);
  }
}
