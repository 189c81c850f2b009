import type { Belongings } from '../foundation/belongings';
import type { RetryQueue } from './RetryQueue';

/** What the writer has to know of the contacts, which it calls by their addresses in the queue. */
export interface WrittenContacts {
  /** Answers whether the server has the contact as it was then, or will never take it. */
  write(address: string): Promise<boolean>;
  /** Those in the queue whose addresses have moved to this contact, while the server still has them there. */
  giversTo(address: string): readonly string[];
  /** On this phone, addresses are on their way from one contact to the other. */
  settled(): Promise<void>;
  /** Everybody in the queue was tried. */
  roundOver(): void;
}

/** Brings the contacts in the queue to the server, one after the other: nobody's turn lasts while somebody else is awaited. */
export class ContactWriter {
  /** Since they were changed last, or since the round began. */
  private readonly tried = new Set<string>();
  private readonly underway = new Set<string>();
  private turn: Promise<void> = Promise.resolve();
  private waiting = 0;

  constructor(
    private readonly queue: RetryQueue,
    /** Of the account: the writer ends with it. */
    readonly session: Belongings,
    private readonly contacts: WrittenContacts,
  ) {}

  get isBusy(): boolean {
    return this.waiting > 0;
  }

  /** They are about to change: what is underway says too little by then. */
  async expect(addresses: readonly string[]): Promise<void> {
    for (const address of addresses) this.tried.delete(address);
    await this.queue.add(...addresses);
  }

  /** Completes when the contact was tried. Until it has arrived as it is now, its address stands in the queue. */
  async changed(address: string): Promise<void> {
    await this.expect([address]);
    await this.inTurn(() => this.writeAll());
  }

  /** Another try for everybody in the queue. */
  async tryAgain(): Promise<void> {
    this.tried.clear();
    await this.inTurn(() => this.writeAll());
  }

  /** Many at once, by whoever knows how: `write` answers those that have arrived. In turn, or one would be added twice. */
  async together(addresses: readonly string[], write: () => Promise<string[]>): Promise<void> {
    await this.queue.add(...addresses);
    await this.inTurn(async () => {
      for (const address of addresses) this.tried.add(address);
      const arrived = await write();
      await this.queue.remove(...arrived.filter((address) => this.tried.has(address)));
    });
  }

  private inTurn(work: () => Promise<void>): Promise<void> {
    this.waiting += 1;
    const turn = this.turn.then(work).finally(() => (this.waiting -= 1));
    this.turn = turn.catch(() => undefined);
    return turn;
  }

  private async writeAll(): Promise<void> {
    let count = 0;
    let before: number;
    do {
      before = count;
      for (const address of this.queue.all()) {
        await this.contacts.settled();
        if (!this.session.lasts) return;
        if (this.tried.has(address) || !this.queue.has(address)) continue;
        await this.write(address);
        count += 1;
      }
    } while (count > before);
    if (count > 0) this.contacts.roundOver();
  }

  private async write(address: string): Promise<void> {
    this.tried.add(address);
    this.underway.add(address);
    if ((await this.isFree(address)) && (await this.contacts.write(address)) && this.tried.has(address))
      await this.queue.remove(address);
    this.underway.delete(address);
  }

  /** Else the server would have an address twice, and two people might be taken for one. */
  private async isFree(address: string): Promise<boolean> {
    for (const giver of this.contacts.giversTo(address)) {
      if (this.underway.has(giver)) continue; // two who change their addresses with each other
      if (!this.tried.has(giver)) await this.write(giver);
      if (this.queue.has(giver)) return false;
    }
    return this.session.lasts;
  }
}
