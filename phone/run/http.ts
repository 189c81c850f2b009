import type { Http, HttpRequest } from '../../src/platform/http';
import type { Network } from '../../src/platform/network';
import { nearbyViaHelper, needsHelper, viaHelper } from './viaHelper';

/** Where a web socket is, plain requests are answered too. */
export const asHttp = (url: string): string => url.replace(/^ws(?=s?:)/i, 'http');

interface Answer {
  status: number;
  headers: Record<string, string>;
  url: string;
  body: Uint8Array;
}
export type Send = (url: string, request: HttpRequest & { signal: AbortSignal }) => Promise<Answer>;

export const send: Send = async (url, { method = 'GET', headers = {}, body = null, signal, nearby = false }) => {
  const response = await fetch(url, {
    method,
    headers,
    body: body as BodyInit | null,
    signal,
    credentials: 'omit', // nor does the browser then ask for a login by itself
    cache: 'no-store',
    redirect: nearby ? 'manual' : 'follow',
  });
  const { status, url: finalUrl } = response;
  const received = new Uint8Array(await response.arrayBuffer());
  return { status, headers: Object.fromEntries(response.headers), url: finalUrl, body: received };
};

/** From a page. */
export const sendFromPage: Send = (url, request) => {
  const { headers = {}, nearby, signal } = request;
  if (nearby) return nearbyViaHelper(url, headers, signal);
  return needsHelper(headers) ? viaHelper(url, headers, signal) : send(url, request);
};

export const httpClient = (network: Network, over: AbortSignal, sendBy: Send): Http => ({
  async request(url, request = {}) {
    const cut = new AbortController();
    const watch = network.onState(({ connected }) => {
      if (!connected) cut.abort(new Error('No network'));
    });
    const signal = AbortSignal.any([cut.signal, over, ...(request.signal ? [request.signal] : [])]);
    try {
      const { body, ...answer } = await sendBy(asHttp(url), { ...request, signal });
      const text = (): string => new TextDecoder().decode(body);
      return { ...answer, text, json: () => JSON.parse(text()), bytes: () => body };
    } finally {
      watch.remove();
    }
  },
});
