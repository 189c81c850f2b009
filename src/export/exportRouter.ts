import { timestampedLog } from '../foundation/log';
import type { ExportDataProvider } from './exportDataProvider';
import { encrypt } from './exportCipher';
import { ExportAccess, makeToken } from './exportAccess';
import {
  attachment,
  buildResponse,
  type ExportRequest,
  type Headers,
  type StreamedResponse,
  toBytes,
} from './exportMessages';
import { PAGE } from './exportPage';
import { safeSeg, sidecarName } from './exportPlaces';
import { collect, prettyJson, selectionOf, zipName } from './exportSelection';
import { renderChatHtml, renderChatTxt } from './transcripts';
import { zipContentLength, zipStream } from './zip';

type Answer = Uint8Array | StreamedResponse;

const MIME_TYPES: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  heic: 'image/heic',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  m4a: 'audio/mp4',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  pdf: 'application/pdf',
  txt: 'text/plain',
  json: 'application/json',
};
export function mimeFor(filename: string): string {
  const extension = filename.split('.').at(-1)!.toLowerCase();
  return (Object.hasOwn(MIME_TYPES, extension) && MIME_TYPES[extension]) || 'application/octet-stream';
}

const JSON_TYPE = { 'Content-Type': 'application/json' };

export interface RouterOptions {
  provider: ExportDataProvider;
  /** Answers leave sealed with it when the request asks for that. */
  encKey: string;
}

/** Answers what the export server is asked. */
export class ExportRouter {
  /** Shown on the phone. */
  readonly token = makeToken();
  /** For the user's other devices, which learn it over the network: it opens only what leaves sealed. */
  readonly deviceKey = makeToken();
  onEvent: ((text: string) => void) | null = null;
  private readonly access = new ExportAccess(this.token);
  private readonly deviceAccess = new ExportAccess(this.deviceKey);

  constructor(private readonly options: RouterOptions) {}

  reset(): void {
    this.access.reset();
  }

  async handle(request: ExportRequest): Promise<Answer> {
    const { method, path } = request;
    this.onEvent?.(`${method} ${path}`); // never with the query, where the key may stand
    const open = this.openRoute(request);
    if (open) return open;
    const isSealed = Boolean(request.headers['x-nuvra-enc']);
    const route = method === 'GET' && Object.hasOwn(this.routes, path) ? this.routes[path] : undefined;
    const isOwnDevice = isSealed && route !== undefined && !neverSealed.has(path) && this.deviceAccess.admits(request);
    if (!isOwnDevice && !this.access.admits(request)) return this.json({ error: 'unauthorized' }, { status: 401 });
    return route ? route(request, isSealed) : this.json({ error: 'not found' }, { status: 404, isSealed });
  }

  private openRoute(request: ExportRequest): Answer | null {
    const { method, path } = request;
    if (method === 'GET' && (path === '/' || path === '/index.html'))
      return buildResponse(200, { 'Content-Type': 'text/html; charset=utf-8' }, toBytes(PAGE));
    if (method === 'GET' && path === '/api/ping') return this.json({ ok: true });
    if (path === '/api/login') return this.logIn(request);
    if (path === '/api/logout')
      return this.json({ ok: true }, { headers: { 'Set-Cookie': this.access.logOut(request) } });
    return null;
  }

  private logIn({ method, body }: ExportRequest): Answer {
    if (method !== 'POST') return this.json({ error: 'method not allowed' }, { status: 405 });
    const given = parse(new TextDecoder().decode(body) || '{}');
    if (!given) return this.json({ error: 'bad json' }, { status: 400 });
    if (!this.access.isKey(given.token)) return this.json({ error: 'invalid token' }, { status: 401 });
    return this.json({ ok: true }, { headers: { 'Set-Cookie': this.access.logIn() } });
  }

  private readonly routes: Record<string, (request: ExportRequest, isSealed: boolean) => Promise<Answer>> = {
    '/api/summary': async (_, isSealed) => this.json(await this.options.provider.getSummary(), { isSealed }),
    '/api/calendar': async ({ query }, isSealed) =>
      this.json(await this.options.provider.getCalendar({ contact: query['contact'] }), { isSealed }),
    '/api/selection': async (request) => this.json(await this.manifest(request)),
    '/api/ids': async (request, isSealed) => {
      const ids = await this.options.provider.getIds(selectionOf(request));
      return this.json({ kind: request.query['kind'] || 'messages', count: ids.length, ids }, { isSealed });
    },
    '/api/rows-bulk': async (request, isSealed) => {
      const rows = await this.options.provider.getRows(selectionOf(request));
      return this.json({ count: rows.length, rows }, { isSealed });
    },
    '/api/idindex': async (request, isSealed) =>
      this.json({ items: await this.options.provider.getIdIndex(selectionOf(request)) }, { isSealed }),
    '/api/contacts-counts': async (request, isSealed) => {
      const contacts = await this.options.provider.getContactCounts(selectionOf(request));
      return this.json({ count: contacts.length, contacts }, { isSealed });
    },
    '/api/contacts.json': async (_, isSealed) =>
      this.sealed(
        isSealed,
        { ...JSON_TYPE, ...attachment('contacts.json') },
        prettyJson(await this.options.provider.getContacts()),
      ),
    '/api/blob': ({ query }, isSealed) => this.blob(query['id'] ?? '', isSealed),
    '/api/meta': async ({ query: { id = '' } }, isSealed) => {
      const row = await this.options.provider.getRow(id);
      if (!row) return this.json({ error: 'transfer not found', id }, { status: 404, isSealed });
      return this.sealed(isSealed, { ...JSON_TYPE, ...attachment(sidecarName(id)) }, prettyJson(row));
    },
    '/api/chat': async (request) => {
      const { contact = '', day = '', format } = request.query;
      const { provider } = this.options;
      const items = await provider.getMessages({ ...selectionOf(request), kind: 'messages', period: day || 'all' });
      const [ending, type, render] =
        format === 'html'
          ? (['html', 'text/html', renderChatHtml] as const)
          : (['txt', 'text/plain', renderChatTxt] as const);
      const headers = {
        'Content-Type': `${type}; charset=utf-8`,
        ...attachment(`chat-${safeSeg(contact)}-${day}.${ending}`),
      };
      return buildResponse(200, headers, render(provider.accountId, contact, day, items));
    },
    '/api/messages.json': async (request) => {
      const items = await this.options.provider.getMessages({ ...selectionOf(request), kind: 'messages' });
      return buildResponse(200, { ...JSON_TYPE, ...attachment('messages.json') }, prettyJson(items));
    },
    '/api/export.zip': async (request) => {
      const collected = await collect(this.options.provider, request);
      const headers = {
        'Content-Type': 'application/zip',
        'Content-Length': zipContentLength(collected.entries),
        ...attachment(zipName(collected)),
      };
      return { __stream: true, status: 200, headers, iterator: zipStream(collected.entries) };
    },
  };

  private async manifest(request: ExportRequest): Promise<object> {
    const { entries, items, count, ...selection } = await collect(this.options.provider, request);
    const parts = (['kind', 'category', 'period', 'format'] as const).map(
      (name) => `${name}=${encodeURIComponent(request.query[name] || selection[name])}`,
    );
    const { contact } = request.query;
    if (contact) parts.push(`contact=${encodeURIComponent(contact)}`);
    const zip = {
      url: `/api/export.zip?${parts.join('&')}`,
      filename: zipName(selection),
      bytes: zipContentLength(entries),
    };
    return { account: this.options.provider.accountId, ...selection, count, items, zip };
  }

  private async blob(id: string, isSealed: boolean): Promise<Answer> {
    const file = await this.options.provider.openFile(id);
    if (!file) return this.json({ error: 'file not found or not on device', id }, { status: 404, isSealed });
    const headers = {
      'Content-Type': mimeFor(file.filename),
      'Content-Length': file.size,
      ...attachment(file.filename),
    };
    if (!isSealed) return { __stream: true, status: 200, headers, iterator: file.chunks() };
    const whole = new Uint8Array(file.size);
    let at = 0;
    for await (const chunk of file.chunks()) {
      whole.set(chunk, at);
      at += chunk.length;
    }
    return this.sealed(true, headers, whole.subarray(0, at));
  }

  private json(
    value: unknown,
    { status = 200, headers = {}, isSealed = false }: { status?: number; headers?: Headers; isSealed?: boolean } = {},
  ): Uint8Array {
    return this.sealed(isSealed, { ...JSON_TYPE, ...headers }, toBytes(JSON.stringify(value)), status);
  }

  private sealed(isSealed: boolean, headers: Headers, body: Uint8Array, status = 200): Uint8Array {
    if (!isSealed) return buildResponse(status, headers, body);
    const sealing = { 'Content-Type': 'application/octet-stream', 'X-Nuvra-Enc': '1' };
    return buildResponse(status, sealing, encrypt(this.options.encKey, body));
  }
}

/** Null for what is no JSON, or says nothing. */
function parse(text: string): { token?: unknown } | null {
  try {
    return JSON.parse(text) as { token?: unknown } | null;
  } catch {
    return null;
  }
}

/** For browsers: the other devices have no use for them. */
const neverSealed: ReadonlySet<string> = new Set([
  '/api/selection',
  '/api/chat',
  '/api/messages.json',
  '/api/export.zip',
]);

export const logExport = (...values: unknown[]): void => timestampedLog('[export]', ...values);
