import type { Permissions } from '../../src/platform/permissions';
import type { Push } from '../../src/platform/push';

/** Without a hyphen: the server takes an iOS token apart at it. */
export const pushToken = (kind: 'fcm' | 'voip' | 'apns', deviceId: string): string =>
  kind + deviceId.replaceAll('-', '');

const silent = { remove: () => undefined };

export const pushFor = (permissions: Permissions, token: string): Push => ({
  requestPermission: async () => (await permissions.request('notifications')) === 'granted',
  getToken: async () => token,
  onToken: (registered) => {
    queueMicrotask(() => registered(token));
    return silent;
  },
  onMessage: () => silent,
  launchMessage: async () => null,
  presentLocal: () => undefined,
  wokenByPush: () => false,
  handled: () => undefined,
});
