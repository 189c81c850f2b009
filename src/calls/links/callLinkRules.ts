/** Reserved for callers without a name: nobody else can have an address there. */
const ANONYMOUS_DOMAIN = 'anonymous.invalid';

export interface CallLink {
  id: string;
  name: string;
  token: string;
  /** Milliseconds since 1970. */
  expires: number | null;
  expired: boolean;
  calls: number;
  lastCall: number | null;
}

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

export const validities = [
  { label: '1 hour', ms: HOUR_MS },
  { label: '1 day', ms: DAY_MS },
  { label: '3 days', ms: 3 * DAY_MS },
  { label: '1 week', ms: 7 * DAY_MS },
  { label: '1 month', ms: 30 * DAY_MS },
  { label: '1 year', ms: 365 * DAY_MS },
] as const;
export const USUAL_VALIDITY_MS = 3 * DAY_MS;

const timeOf = (value: unknown): number | null => {
  const time = typeof value === 'string' ? Date.parse(value) : value;
  return typeof time === 'number' && Number.isFinite(time) ? time : null;
};

/** As the server lists it, and as it was stored. Null for what is no link. */
export function parseCallLink(value: unknown): CallLink | null {
  const link = (typeof value === 'object' && value ? value : {}) as Record<string, unknown>;
  if (typeof link['id'] !== 'string' || typeof link['token'] !== 'string') return null;
  return {
    id: link['id'],
    token: link['token'],
    name: typeof link['name'] === 'string' ? link['name'] : '',
    expires: timeOf(link['expires']),
    expired: link['expired'] === true,
    calls: Number(link['calls']) || 0,
    lastCall: timeOf(link['last_call'] ?? link['lastCall']),
  };
}

export const parseCallLinks = (list: unknown): CallLink[] =>
  Array.isArray(list) ? list.flatMap((one) => parseCallLink(one) ?? []) : [];

export const linkAddress = (publicUrl: string, { token }: CallLink): string =>
  `${publicUrl.replace(/\/+$/, '')}/call/${token}@${ANONYMOUS_DOMAIN}`;

export const isExpired = ({ expired, expires }: CallLink, now: number): boolean =>
  expired || (expires !== null && expires < now);

/** In the phone's own time. */
export const when = (time: number | null): string =>
  time === null ? '' : new Date(time).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' });

export function usageText(link: CallLink, now: number): string {
  const until = `${isExpired(link, now) ? 'Expired' : 'Valid until'} ${when(link.expires)}`;
  const calls = link.calls
    ? `${link.calls} ${link.calls === 1 ? 'call' : 'calls'}, last ${when(link.lastCall)}`
    : 'not called yet';
  return `${until}  ·  ${calls}`;
}
