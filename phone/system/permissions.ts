import type { Permission, PermissionAnswer, Permissions, Rationale } from '../../src/platform/permissions';
import type { Person } from '../Person';
import type { Run } from '../Run';
import type { Screen } from '../Screen';

export const setPermission = (screen: Screen, permission: Permission, answer: PermissionAnswer): void =>
  screen.change({ permissions: { ...screen.view.permissions, [permission]: answer } });

export function permissionsFor(screen: Screen, person: Person, openSettings: () => void, run: Run): Permissions {
  const now = (permission: Permission): PermissionAnswer => screen.view.permissions[permission];
  const asking = new Map<Permission, Promise<PermissionAnswer>>();
  async function ask(permission: Permission, rationale: Rationale | null): Promise<PermissionAnswer> {
    const answer = await person.ask(run, 'permission', { permission, rationale });
    asking.delete(permission);
    setPermission(screen, permission, answer);
    return answer;
  }
  return {
    check: async (permission) => now(permission),
    async request(permission, rationale) {
      if (now(permission) !== 'denied') return now(permission);
      // Two parts of the app that ask at once share one prompt.
      const answer = asking.get(permission) ?? ask(permission, rationale ?? null);
      asking.set(permission, answer);
      return answer;
    },
    openSettings: async () => openSettings(),
  };
}
