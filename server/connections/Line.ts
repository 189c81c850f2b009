import type { WebSocket } from 'ws';
import type { Store } from '../store/Store';
import type { Device } from './Switchboard';

/** A client that reads slower than this many bytes pile up is cut off before it fills the memory. */
const MAX_UNREAD_BYTES = 64 * 1024 * 1024;

/** One client's socket, with the accounts that are registered on it. */
export class Line {
  readonly devices = new Map<string, Device>();
  /** The challenge that the next login has to answer. */
  readonly nonces = new Map<string, string>();
  /** False while a sign of life is awaited. */
  alive = true;
  private unheard = new Map<string, () => void>();
  private asked: Map<string, () => void> | null = null;

  constructor(
    private readonly socket: WebSocket,
    private readonly store: Store,
    private readonly log: (line: Line, frame: string) => void,
  ) {
    socket.on('pong', () => this.heard());
  }

  send(frame: string): void {
    this.store.whenSafe(() => {
      if (this.socket.readyState !== this.socket.OPEN) return;
      this.log(this, frame);
      this.socket.send(frame);
      if (this.socket.bufferedAmount > MAX_UNREAD_BYTES) this.cut();
    });
  }

  /**
   * Calls back once the client surely got all that was sent until now: a dead socket takes everything and says nothing.
   * A later note on the same subject takes the earlier one's place.
   */
  whenHeard(subject: string, note: () => void): void {
    this.unheard.set(subject, note);
    if (!this.asked) this.ask();
  }

  /** Cuts the line when the last question after it was never answered. */
  checkLife(): void {
    if (!this.alive) return this.cut();
    this.alive = false;
    if (!this.asked) this.ask();
  }

  cut(): void {
    this.socket.terminate();
  }

  private ask(): void {
    this.asked = this.unheard;
    this.unheard = new Map();
    this.store.whenSafe(() => this.socket.ping());
  }

  private heard(): void {
    this.alive = true;
    const notes = this.asked;
    this.asked = null;
    for (const note of notes?.values() ?? []) note();
    if (this.unheard.size > 0) this.ask();
  }
}
