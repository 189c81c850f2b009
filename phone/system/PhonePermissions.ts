import type { KeyValue } from '../../src/platform/keyValue';
import type { Permission, PermissionAnswer, Permissions, Rationale } from '../../src/platform/permissions';
import type { Ground } from '../Ground';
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
    private readonly refuses: Ground['refuses'],
  ) {
    this.remembered = this.remember();
  }

  set(permission: Permission, answer: PermissionAnswer): void {
    const permissions = { ...this.screen.view.permissions, [permission]: answer };
    this.screen.change({ permissions });
    void this.memory.set(KEY, JSON.stringify(permissions));
  }

  facility(run: Run, openSettings: () => void): Permissions {
    const asking = new Map<Permission, Promise<void>>();
    const ask = async (permission: Permission, rationale: Rationale | null): Promise<void> => {
      const answer = await this.person.ask(run, 'permission', { permission, rationale });
      asking.delete(permission);
      this.set(permission, answer);
    };
    return {
      check: (permission) => this.answerTo(permission, false),
      request: async (permission, rationale) => {
        await this.remembered;
        if (this.screen.view.permissions[permission] === 'denied') {
          // Two parts of the app that ask at once share one prompt.
          const asked = asking.get(permission) ?? ask(permission, rationale ?? null);
          asking.set(permission, asked);
          await asked;
        }
        return this.answerTo(permission, true);
      },
      openSettings: async () => openSettings(),
    };
  }

  /** The phone's camera and microphone are the browser's: without its consent there is nothing to use. */
  private async answerTo(permission: Permission, mayAsk: boolean): Promise<PermissionAnswer> {
    await this.remembered;
    const answer = this.screen.view.permissions[permission];
    if (answer !== 'granted' || (permission !== 'camera' && permission !== 'microphone')) return answer;
    return (await this.refuses(permission, mayAsk)) ? 'blocked' : answer;
  }

  private async remember(): Promise<void> {
    const text = await this.memory.get(KEY);
    if (text) this.screen.change({ permissions: { ...this.screen.view.permissions, ...JSON.parse(text) } });
  }
}
