import type { KeyValue } from '../../src/platform/keyValue';
import type { Permission, PermissionAnswer, Permissions, Rationale } from '../../src/platform/permissions';
import type { Person } from '../Person';
import type { Run } from '../Run';
import type { Screen } from '../Screen';

const KEY = 'permissions';

/** What the person has allowed the app. The phone remembers it, also when the app's data is wiped. */
export class PhonePermissions {
  private readonly remembered: Promise<void>;
  constructor(
    private readonly screen: Screen,
    private readonly person: Person,
    private readonly memory: KeyValue,
  ) {
    this.remembered = this.remember();
  }

  set(permission: Permission, answer: PermissionAnswer): void {
    const permissions = { ...this.screen.view.permissions, [permission]: answer };
    this.screen.change({ permissions });
    void this.memory.set(KEY, JSON.stringify(permissions));
  }

  facility(run: Run, openSettings: () => void): Permissions {
    const asking = new Map<Permission, Promise<PermissionAnswer>>();
    const check = async (permission: Permission): Promise<PermissionAnswer> => {
      await this.remembered;
      return this.screen.view.permissions[permission];
    };
    const ask = async (permission: Permission, rationale: Rationale | null): Promise<PermissionAnswer> => {
      const answer = await this.person.ask(run, 'permission', { permission, rationale });
      asking.delete(permission);
      this.set(permission, answer);
      return answer;
    };
    return {
      check,
      async request(permission, rationale) {
        const present = await check(permission);
        if (present !== 'denied') return present;
        // Two parts of the app that ask at once share one prompt.
        const answer = asking.get(permission) ?? ask(permission, rationale ?? null);
        asking.set(permission, answer);
        return answer;
      },
      openSettings: async () => openSettings(),
    };
  }

  private async remember(): Promise<void> {
    const text = await this.memory.get(KEY);
    if (text) this.screen.change({ permissions: { ...this.screen.view.permissions, ...JSON.parse(text) } });
  }
}
