/** A slow line moves something in this time; a dead one never will. */
const MOVES_WITHIN_MS = 60_000;

/** Ends a transfer in which nothing moves any more, as phones do. */
export class Patience {
  private readonly lost = new AbortController();
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    this.renew();
  }

  get over(): AbortSignal {
    return this.lost.signal;
  }

  renew(): void {
    this.end();
    this.timer = setTimeout(() => this.lost.abort(new Error('The server does not answer')), MOVES_WITHIN_MS);
  }

  end(): void {
    clearTimeout(this.timer);
  }
}
