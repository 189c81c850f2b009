import { phone } from '../platform/phone';

/** A notification of the app's own; other phones than iPhones show theirs in another way. */
export function postIosLocalNotification(
  id?: string,
  title?: string,
  body?: string,
  data?: Record<string, string>,
): void {
  try {
    phone.modules.APNSTokenModule?.postLocalNotification(id ?? '', title ?? '', body ?? '', 'default', {
      data: data ?? {},
    });
  } catch (error) {
    console.log('postIosLocalNotification failed:', (error as Error).message);
  }
}
