import { Belongings } from '../../../foundation/belongings';

/** Later, the list stands where somebody has stopped it. */
const LONGEST_MS = 2000;
const STOPPING_MS = 50;

/** A list's way to where it was sent, which goes on when the browser has stopped it. */
export class Glide<Goal> {
  private way: { goal: Goal; since: number } | null = null;
  private readonly owned = new Belongings();
  private stopWaiting: (() => void) | null = null;

  constructor(private readonly move: (goal: Goal) => void) {}

  /** Null when the list has arrived or somebody holds it. */
  get goal(): Goal | null {
    return this.way && Date.now() - this.way.since < LONGEST_MS ? this.way.goal : null;
  }

  begin(goal: Goal): void {
    this.way = { goal, since: Date.now() };
  }

  end(): void {
    this.way = null;
  }

  /**
   * Once the list stands still: browsers forget a glide that begins while another one is being stopped, and end one short
   * of its goal when rows below it turn out to be higher.
   */
  goOn(): void {
    this.stopWaiting?.();
    this.stopWaiting = this.owned.after(STOPPING_MS, () => {
      if (this.way) this.move(this.way.goal);
    });
  }

  release(): void {
    this.owned.release();
  }
}
