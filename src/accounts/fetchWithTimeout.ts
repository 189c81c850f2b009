import type { HttpResponse } from '../platform/http';
import { phone } from '../platform/phone';

/** Aborts what takes longer. */
export async function withinTime<Answer>(ms: number, run: (signal: AbortSignal) => Promise<Answer>): Promise<Answer> {
  const late = new AbortController();
  const timer = phone.timers.after(ms, () => late.abort(new Error(`No answer within ${ms / 1000} s`)));
  try {
    return await run(late.signal);
  } finally {
    phone.timers.cancel(timer);
  }
}

/** Past every cache on the way: an old configuration may name a server that is gone. */
export const fetchWithTimeout = (url: string, ms = 5000): Promise<HttpResponse> =>
  withinTime(ms, (signal) =>
    phone.http.request(url, { signal, headers: { 'Cache-Control': 'no-cache', Pragma: 'no-cache' } }),
  );
