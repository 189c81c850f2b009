import type { Http } from '../../src/platform/http';
import type { Network } from '../../src/platform/network';

const asHttp = (url: string): string => url.replace(/^ws(?=s?:)/i, 'http');

export const httpClient = (network: Network, over: AbortSignal): Http => ({
  async request(url, { method = 'GET', headers = {}, body = null, signal } = {}) {
    const cut = new AbortController();
    const watch = network.onState(({ connected }) => {
      if (!connected) cut.abort(new Error('No network'));
    });
    try {
      const response = await fetch(asHttp(url), {
        method,
        headers,
        body: body as BodyInit | null,
        signal: AbortSignal.any([cut.signal, over, ...(signal ? [signal] : [])]),
        credentials: 'omit', // nor does the browser then ask for a login by itself
        cache: 'no-store',
      });
      const bytes = new Uint8Array(await response.arrayBuffer());
      const text = (): string => new TextDecoder().decode(bytes);
      return {
        status: response.status,
        headers: Object.fromEntries(response.headers),
        url: response.url,
        text,
        json: () => JSON.parse(text()),
        bytes: () => bytes,
      };
    } finally {
      watch.remove();
    }
  },
});
