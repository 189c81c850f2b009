/** Work on the same thing runs one piece after the other, in the order in which it was handed in. */
export class Turns {
  private readonly last = new Map<string, Promise<unknown>>();

  take<Answer>(key: string, work: () => Promise<Answer>): Promise<Answer> {
    const turn = (this.last.get(key) ?? Promise.resolve()).then(work, work);
    this.last.set(key, turn);
    const end = (): void => {
      if (this.last.get(key) === turn) this.last.delete(key);
    };
    turn.then(end, end);
    return turn;
  }

  isTaken(key: string): boolean {
    return this.last.has(key);
  }

  /** Once all work is done that was handed in so far. */
  async settled(): Promise<void> {
    await Promise.allSettled(this.last.values());
  }
}
