import { phone } from '../platform/phone';

/** Pages that the system's browser opens; nobody waits for it. */
export const openPasswordRecovery = (): void => open(`${phone.deployment.serviceSite}/sip_login_reminder.phtml`);
export const openServerProject = (): void => open(phone.deployment.serverProjectPage);

export function open(url: string): void {
  phone.app.open(url).catch((error) => console.log('Nothing opens', url, error));
}
