import { writtenText } from '../foundation/outsideInput';

export const FRESH_WINDOW_SECONDS = 60;
/** Clocks of two phones differ. */
const SKEW_SECONDS = 10;
export const PAYLOAD_VERSION = 1;

export interface ExportAnnouncement {
  v: number;
  server: string;
  key: string;
  enc: string;
  /** Whole seconds since 1970. */
  timestamp: number;
}

export const nowSeconds = (): number => Math.floor(Date.now() / 1000);

export const buildAnnouncement = ({
  server = '',
  key = '',
  enc = '',
  timestamp = nowSeconds(),
}: Partial<ExportAnnouncement> = {}): string =>
  JSON.stringify({ v: PAYLOAD_VERSION, server, key, enc, timestamp } satisfies ExportAnnouncement);

/** Null for what is none. */
export function parseAnnouncement(text: string): ExportAnnouncement | null {
  try {
    const { v, timestamp, ...given } = Object(JSON.parse(text)) as Record<string, unknown>;
    const [server, key, enc] = [writtenText(given['server']), writtenText(given['key']), writtenText(given['enc'])];
    if (!server || !key || typeof timestamp !== 'number') return null;
    return { v: Number(v) || 1, server, key, enc, timestamp };
  } catch {
    return null;
  }
}

export function isFresh(timestamp: unknown, now = nowSeconds(), window = FRESH_WINDOW_SECONDS): boolean {
  if (typeof timestamp !== 'number') return false;
  const age = now - timestamp;
  return age >= -SKEW_SECONDS && age <= window;
}
