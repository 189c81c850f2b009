import { Belongings } from '../../foundation/belongings';

/** One look a second. */
const LOOKS = 90;
const LOOK_AGAIN_MS = 1000;

interface JoinWaitTasks {
  isReady(): boolean;
  ready(): void;
  gaveUp(): void;
}

/** Waits until a room can be joined. A newer wait takes the older one's place. */
export class JoinWait {
  private owned = new Belongings();

  constructor(private readonly tasks: JoinWaitTasks) {}

  begin(): void {
    this.stop();
    this.owned = new Belongings();
    this.look(LOOKS);
  }

  stop(): void {
    this.owned.release();
  }

  private look(left: number): void {
    // The last look is too late: whoever joined then would meet a user who has been sent home.
    if (left === 1) return this.tasks.gaveUp();
    if (this.tasks.isReady()) return this.tasks.ready();
    console.log('Retrying for', left, 'seconds');
    this.owned.after(LOOK_AGAIN_MS, () => this.look(left - 1));
  }
}
