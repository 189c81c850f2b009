import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import type { Disturbances } from '../controls/Disturbances';
import type { Store } from '../store/Store';
import { type Endpoint, HttpError, json, parseTarget, type Reply } from './visit';

/** Pages of any origin may call: what needs a login carries it in a header, never in a cookie. */
const openToAll = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, POST',
  'Access-Control-Allow-Headers': 'Authorization, Content-Type, Accept, Cache-Control, Pragma',
  'Access-Control-Expose-Headers': 'WWW-Authenticate',
  'Access-Control-Max-Age': '600',
  'Cross-Origin-Resource-Policy': 'cross-origin',
  'X-Content-Type-Options': 'nosniff',
};

export class Site {
  constructor(
    private readonly store: Store,
    private readonly disturbances: Disturbances,
    /** By the first segment of the path. */
    private readonly endpoints: Map<string, Endpoint>,
  ) {}

  async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const wish = this.disturbances.http.take(
      ({ path, method }) => request.url?.startsWith(path) === true && (method ?? request.method) === request.method,
    );
    const what = wish?.what;
    if (what === 'no answer') return;
    if (what && 'status' in what) return this.send(response, what);
    if (what) await new Promise<void>((go) => this.disturbances.hold(what.delayMs, go));
    await this.send(response, await this.replyTo(request));
  }

  private async replyTo(request: IncomingMessage): Promise<Reply> {
    const { method = '', url: target = '' } = request;
    if (method === 'OPTIONS') return { status: 204 };
    try {
      const { segments, query } = parseTarget(target);
      const endpoint = this.endpoints.get(segments.shift() ?? '');
      if (!endpoint) throw new HttpError(404, 'Not found');
      return await endpoint({ request, method, target, segments, query });
    } catch (error) {
      if (error instanceof HttpError) {
        const reply = json({ error: error.message }, error.status);
        return { ...reply, headers: { ...reply.headers, ...error.headers } };
      }
      if (!isHangUp(error)) console.error(`${method} ${target} failed:`, error);
      return json({ error: 'Server error' }, 500);
    }
  }

  private async send(response: ServerResponse, { status = 200, headers, body = '' }: Reply): Promise<void> {
    await this.store.safe();
    response.writeHead(status, { ...openToAll, ...headers });
    if (typeof body === 'string') response.end(body);
    else await pipeline(body, response).catch(() => response.destroy());
  }
}

const isHangUp = (error: unknown): boolean =>
  ['ECONNRESET', 'ERR_STREAM_PREMATURE_CLOSE'].includes((error as NodeJS.ErrnoException).code ?? '');
