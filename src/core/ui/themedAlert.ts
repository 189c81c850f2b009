import type { AlertButton } from '../../platform/app';

export type ThemedAlertButton = Partial<AlertButton>;

export interface Alert {
  title: string;
  message: string;
  buttons: ThemedAlertButton[];
}

/** Where they appear: the host is there while the root screen is. */
export const alerts: { show: ((alert: Alert) => void) | null } = { show: null };

/** Asks the user from anywhere in the app, in place of any alert on screen. Lost while the root screen isn't there. */
export function showThemedAlert(
  title?: string | number | null,
  message?: string | number | null,
  buttons?: ThemedAlertButton[] | null,
): void {
  alerts.show?.({
    title: `${title ?? ''}`,
    message: `${message ?? ''}`,
    buttons: buttons?.length ? buttons : [{ text: 'OK' }],
  });
}
