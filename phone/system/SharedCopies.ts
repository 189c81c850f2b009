import type { KeyValue } from '../../src/platform/keyValue';
import type { APNSTokenModule } from '../../src/platform/modules';
import type { Timers } from '../../src/platform/timers';

const KEY = 'copies';
const STORED_AGAIN_AFTER_MS = 1000;

type Copying =
  'setContactDisplayName' | 'syncContactDisplayNames' | 'setContactBypassDnd' | 'syncContactBypassDnd' | 'setAppDnd';

/** iOS: what the app has left for the phone, which shows messages without it. All addresses are in lower case. */
export class SharedCopies {
  private names = new Map<string, string>();
  private bypassing = new Set<string>();
  private isDndOn = false;
  private isResting = false;
  private isStale = false;

  constructor(
    private readonly memory: KeyValue,
    private readonly timers: Timers,
  ) {
    void memory.get(KEY).then((text) => {
      if (!text) return;
      const kept = JSON.parse(text) as { names: [string, string][]; bypassing: string[]; isDndOn: boolean };
      this.names = new Map(kept.names);
      this.bypassing = new Set(kept.bypassing);
      this.isDndOn = kept.isDndOn;
    });
  }

  nameOf(address: string): string | undefined {
    return this.names.get(address.toLowerCase()) || undefined;
  }

  silences(address: string): boolean {
    return this.isDndOn && !this.bypassing.has(address.toLowerCase());
  }

  module(): Pick<APNSTokenModule, Copying> {
    const changed = (change: () => unknown): void => {
      change();
      this.keep();
    };
    return {
      setContactDisplayName: (address, name) => {
        if (this.names.get(address) !== name) changed(() => this.names.set(address, name));
      },
      syncContactDisplayNames: (names) => changed(() => (this.names = new Map(Object.entries(names)))),
      setContactBypassDnd: (address, flag) => {
        if (this.bypassing.has(address) !== flag)
          changed(() => (flag ? this.bypassing.add(address) : this.bypassing.delete(address)));
      },
      syncContactBypassDnd: (addresses) => changed(() => (this.bypassing = new Set(addresses))),
      setAppDnd: (flag) => changed(() => (this.isDndOn = flag)),
    };
  }

  /** At once, and then not again for a while: a new address book brings thousands of people, one by one. */
  private keep(): void {
    this.isStale = true;
    if (this.isResting) return;
    this.isStale = false;
    this.isResting = true;
    const { bypassing, isDndOn, names } = this;
    void this.memory.set(KEY, JSON.stringify({ names: [...names], bypassing: [...bypassing], isDndOn }));
    this.timers.after(STORED_AGAIN_AFTER_MS, () => {
      this.isResting = false;
      if (this.isStale) this.keep();
    });
  }
}
