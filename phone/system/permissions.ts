import type { Permission, PermissionAnswer, Permissions } from '../../src/platform/permissions';
import type { Person } from '../Person';
import type { Run } from '../Run';
import type { Screen } from '../Screen';

export const setPermission = (screen: Screen, permission: Permission, answer: PermissionAnswer): void =>
  screen.change({ permissions: { ...screen.view.permissions, [permission]: answer } });

export function permissionsFor(screen: Screen, person: Person, openSettings: () => void, run: Run): Permissions {
  const now = (permission: Permission): PermissionAnswer => screen.view.permissions[permission];
  return {
    check: async (permission) => now(permission),
    async request(permission, rationale) {
      if (now(permission) !== 'denied') return now(permission);
      const answer = await person.ask(run, 'permission', { permission, rationale: rationale ?? null });
      setPermission(screen, permission, answer);
      return answer;
    },
    openSettings: async () => openSettings(),
  };
}
