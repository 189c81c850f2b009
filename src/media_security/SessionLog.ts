const WINDOW_MS = 1000;
const MOST_LINES = 30;

/** Lines of one call for the console: a peer that sends without end does not fill it. */
export class SessionLog {
  private windowStart = 0;
  private lines = 0;
  private suppressed = 0;

  constructor(
    private readonly call: string,
    private readonly about: string,
  ) {}

  readonly write = (...values: unknown[]): void => {
    const now = Date.now();
    if (now - this.windowStart > WINDOW_MS) {
      if (this.suppressed > 0)
        console.log(`[rate-limit] suppressed ${this.suppressed} lines in last ${WINDOW_MS} ms`, this.call);
      Object.assign(this, { windowStart: now, lines: 0, suppressed: 0 });
    }
    this.lines += 1;
    if (this.lines > MOST_LINES) this.suppressed += 1;
    else console.log(`[call] [zrtp] call_id=${this.call}`, this.about, ...values);
  };
}
