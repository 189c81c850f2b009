import type { AccountSettings } from '../../foundation/accountSettings';
import { recordOf } from '../../foundation/outsideInput';
import type { PstnRules, ServerAccountInfo } from '../signingIn/serverConfiguration';
import { withSetting } from './settingRules';

/** What the user changes on the server. */
export type ServerSetting = 'email' | 'caller_id';

/** A change that the server has not confirmed yet, as it waits among the account's settings. */
export interface PendingSetting {
  value: string;
  /** Milliseconds since 1970. */
  queuedAt: number;
  lastError: string | null;
}

const SECTION = 'pendingServerSettings';

export const pendingKeys = (settings: AccountSettings): string[] => Object.keys(settings[SECTION] ?? {});
export const isServerSetting = (key: string): key is ServerSetting => key === 'email' || key === 'caller_id';

export function findPendingValue(settings: AccountSettings, key: string): string | null {
  const { value } = recordOf(settings[SECTION]?.[key]);
  return typeof value === 'string' ? value : null;
}

export const withPending = (settings: AccountSettings, key: ServerSetting, pending: PendingSetting): AccountSettings =>
  withSetting(settings, { section: SECTION, key }, pending);

export const withoutPending = (settings: AccountSettings, key: string): AccountSettings =>
  withSetting(settings, { section: SECTION, key }, null);

/** The server writes a leading "+" as the telephone network dials it. */
export function wireCallerId(callerId: string, { replacePlus }: PstnRules): string {
  return callerId.startsWith('+') && replacePlus !== undefined ? replacePlus + callerId.slice(1) : callerId;
}

/** Takes over what the server says of the account. A change that it shows already waits no longer. */
export function withServerAccount(
  settings: AccountSettings,
  info: ServerAccountInfo,
  rules: PstnRules,
  now: number,
): AccountSettings {
  const pstn = Object.entries({ prepaid: false, enabled: false, ...info.pstn, timestamp: now });
  return {
    ...pendingKeys(settings)
      .filter((key) => isShown(key, findPendingValue(settings, key), info, rules))
      .reduce(withoutPending, settings),
    serverPstnSettings: Object.fromEntries(pstn.filter(([, value]) => value !== null)),
  };
}

function isShown(key: string, pending: string | null, info: ServerAccountInfo, rules: PstnRules): boolean {
  const value = pending?.trim();
  if (key === 'email') return value === (info.email ?? '').trim();
  if (key !== 'caller_id' || value === undefined) return false;
  return [value, wireCallerId(value, rules)].includes((info.pstn?.caller_id ?? '').trim());
}
