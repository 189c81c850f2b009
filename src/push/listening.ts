import { operations } from '../core/operations';

export const pushListening = operations({
  async listenForPushNotifications(): Promise<void> {},
});
