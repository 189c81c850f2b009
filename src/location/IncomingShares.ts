import type { Belongings } from '../foundation/belongings';

interface IncomingShare {
  uri: string;
  cancel(): void;
}

/** Who lets the user see where they are now, by session. */
export class IncomingShares {
  private readonly shares = new Map<string, IncomingShare>();

  constructor(
    private readonly owned: Belongings,
    private readonly changed: () => void,
  ) {}

  /** As a record, for whoever asks about an address. */
  byUri(): Record<string, true> {
    return Object.fromEntries([...this.shares.values()].map(({ uri }) => [uri, true as const]));
  }

  /** Another time may take the place of the first one. */
  add(session: string, uri: string, expiresAt: number): void {
    if (!(expiresAt > Date.now())) return;
    this.shares.get(session)?.cancel();
    this.shares.set(session, { uri, cancel: this.owned.after(expiresAt - Date.now(), () => this.remove(session)) });
    this.changed();
  }

  remove(session: string): void {
    this.shares.get(session)?.cancel();
    if (this.shares.delete(session)) this.changed();
  }
}
