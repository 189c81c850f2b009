/** Jobs that run one at a time, in the order in which they were asked for. */
export class Line {
  private last: Promise<unknown> = Promise.resolve();

  next<Answer>(job: () => Promise<Answer>): Promise<Answer> {
    const turn = this.last.then(job);
    this.last = turn.catch(() => undefined);
    return turn;
  }
}
