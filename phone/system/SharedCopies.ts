import type { KeyValue } from '../../src/platform/keyValue';
import type { APNSTokenModule } from '../../src/platform/modules';

const KEY = 'copies';

type Copying =
  'setContactDisplayName' | 'syncContactDisplayNames' | 'setContactBypassDnd' | 'syncContactBypassDnd' | 'setAppDnd';

/** iOS: what the app has left for the phone, which shows messages without it. All addresses are in lower case. */
export class SharedCopies {
  private names = new Map<string, string>();
  private bypassing = new Set<string>();
  private isDndOn = false;

  constructor(private readonly memory: KeyValue) {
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
      setContactDisplayName: (address, name) => changed(() => this.names.set(address, name)),
      syncContactDisplayNames: (names) => changed(() => (this.names = new Map(Object.entries(names)))),
      setContactBypassDnd: (address, flag) =>
        changed(() => (flag ? this.bypassing.add(address) : this.bypassing.delete(address))),
      syncContactBypassDnd: (addresses) => changed(() => (this.bypassing = new Set(addresses))),
      setAppDnd: (flag) => changed(() => (this.isDndOn = flag)),
    };
  }

  private keep(): void {
    const { bypassing, isDndOn, names } = this;
    void this.memory.set(KEY, JSON.stringify({ names: [...names], bypassing: [...bypassing], isDndOn }));
  }
}
