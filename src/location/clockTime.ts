import { dateOrNow } from '../messaging/messageRows';

/** "14:05", as the phone's clock writes it. */
export const clockTime = (at?: Date | number | string | null): string =>
  dateOrNow(at).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });

/** Never negative: the clock may have been set back since then. */
export const msSince = (time: number): number => Math.abs(Date.now() - time);
