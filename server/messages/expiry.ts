import type { WireMessage } from '../../src/nuvrartc/wire';

const LONGEST_SHARE_MS = 30 * 24 * 60 * 60 * 1000;

/** Where somebody was is nobody's business for ever: such messages leave the journals when their share ends. */
export function expiryOf(message: WireMessage, now = Date.now()): number | null {
  if (message.content_type !== 'application/nuvra-location-sharing') return null;
  const latest = now + LONGEST_SHARE_MS;
  const expires = expiresOf(message.metadata) ?? expiresOf(message.content);
  return expires === null ? latest : Math.min(expires, latest);
}

function expiresOf(json: string | undefined): number | null {
  try {
    const { expires } = JSON.parse(json ?? '') as { expires?: unknown };
    const time = typeof expires === 'string' ? Date.parse(expires) : Number.NaN;
    return Number.isNaN(time) ? null : time;
  } catch {
    return null;
  }
}
