import type { LocalNotification, Notifications } from '../../src/platform/notifications';
import type { Screen } from '../Screen';

/** The phone's tray. A notification with the id of an older one takes its place. */
export function showNotification(screen: Screen, notification: LocalNotification): void {
  const id = notification.id || crypto.randomUUID();
  const others = screen.view.notifications.filter((shown) => shown.id !== id);
  screen.change({ notifications: [...others, { ...notification, id }] });
}

export const notificationsFor = (screen: Screen): Notifications => ({
  createChannel: async () => undefined,
  display: async (notification) => {
    if (screen.view.permissions.notifications === 'granted') showNotification(screen, notification);
  },
  setBadge: (badge) => screen.change({ badge }),
});
