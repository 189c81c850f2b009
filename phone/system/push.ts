import type { Push } from '../../src/platform/notifications';
import type { Permissions } from '../../src/platform/permissions';

/** Without a hyphen: the server takes an iOS token apart at it. */
export const pushToken = (kind: 'fcm' | 'voip' | 'apns', deviceId: string): string =>
  kind + deviceId.replaceAll('-', '');

export const pushFor = (permissions: Permissions, token: string): Push => ({
  requestPermission: async () => (await permissions.request('notifications')) === 'granted',
  getToken: async () => token,
});
