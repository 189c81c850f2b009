/** What is due later. The server takes them all back when it stops. */
export class Timers {
  private readonly open = new Set<NodeJS.Timeout>();
  private isOver = false;

  later(delayMs: number, run: () => void): void {
    if (this.isOver) return;
    const timer = setTimeout(() => {
      this.open.delete(timer);
      run();
    }, delayMs);
    this.open.add(timer);
  }

  stop(): void {
    this.isOver = true;
    for (const timer of this.open) clearTimeout(timer);
  }
}
