import { jsonStore } from '../foundation/jsonStore';
import { keepStored } from '../foundation/keepStored';

const keyOf = (account: string): string => `ab_ops_queue.${account}`;
const olderKeyOf = (account: string): string => `ab_pending_push.${account}`;

/**
 * Addresses of contacts that the user has changed and the server doesn't have yet as they are. It outlives the app, so that
 * no change is lost on the way.
 */
export class RetryQueue {
  private addresses = new Set<string>();
  private opened: Promise<void> | null = null;
  private readonly store: () => Promise<void>;

  constructor(readonly account: string) {
    this.store = keepStored(keyOf(account), () => this.all());
  }

  open(): Promise<void> {
    this.opened ??= this.read().then((stored) => {
      this.addresses = new Set([...stored, ...this.addresses]);
    });
    return this.opened;
  }

  get size(): number {
    return this.addresses.size;
  }

  has(address: string): boolean {
    return this.addresses.has(address);
  }

  /** In the order in which they were changed first. */
  all(): string[] {
    return [...this.addresses];
  }

  /** Completes when they are stored. */
  async add(...addresses: string[]): Promise<void> {
    for (const address of addresses) this.addresses.add(address); // at once: a run may be looking
    await this.open();
    return this.store();
  }

  async remove(...addresses: string[]): Promise<void> {
    await this.open();
    const removed = addresses.filter((address) => this.addresses.delete(address));
    if (removed.length > 0) await this.store();
  }

  private async read(): Promise<string[]> {
    try {
      const stored = await jsonStore.get<unknown>(keyOf(this.account));
      const addresses = stored ?? (await this.moveOlder());
      return Array.isArray(addresses) ? addresses.filter((one) => typeof one === 'string') : [];
    } catch {
      return [];
    }
  }

  private async moveOlder(): Promise<unknown> {
    const older = await jsonStore.get<unknown>(olderKeyOf(this.account));
    if (older === null) return null;
    await jsonStore.set(keyOf(this.account), older);
    await jsonStore.remove(olderKeyOf(this.account));
    return older;
  }
}
