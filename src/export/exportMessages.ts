/** As much of HTTP/1.1 as the export speaks: one request for each connection, whole or streamed answers. */
export interface ExportRequest {
  method: string;
  path: string;
  query: Record<string, string>;
  /** By lower-case name. */
  headers: Record<string, string>;
  body: Uint8Array;
}

export interface StreamedResponse {
  __stream: true;
  status: number;
  headers: Record<string, string | number>;
  iterator: AsyncIterable<Uint8Array>;
}

export type Headers = Record<string, string | number>;

const STATUS_TEXTS: Record<number, string> = {
  200: 'OK',
  204: 'No Content',
  400: 'Bad Request',
  401: 'Unauthorized',
  404: 'Not Found',
  405: 'Method Not Allowed',
  500: 'Internal Server Error',
  501: 'Not Implemented',
};

const utf8 = new TextEncoder();
export const toBytes = (text: string): Uint8Array => utf8.encode(text);
const nothing = new Uint8Array();

/** Where the head ends: after the first empty line. */
function endOfHead(bytes: Uint8Array): number {
  for (let at = 3; at < bytes.length; at++)
    if (bytes[at] === 10 && bytes[at - 1] === 13 && bytes[at - 2] === 10 && bytes[at - 3] === 13) return at + 1;
  return -1;
}

function readQuery(text: string): Record<string, string> {
  const query: Record<string, string> = {};
  for (const pair of text.split('&')) {
    const [name = '', ...rest] = pair.split('=');
    if (!name) continue;
    const value = rest.join('=');
    try {
      query[decodeURIComponent(name)] = decodeURIComponent(value);
    } catch {
      query[name] = value;
    }
  }
  return query;
}

/** Takes all bytes that have come so far; more may follow when they are not a whole request yet. */
export function parseRequest(bytes: Uint8Array): ExportRequest | { incomplete: true } {
  const end = endOfHead(bytes);
  if (end < 0) return { incomplete: true };
  const [first = '', ...lines] = new TextDecoder().decode(bytes.subarray(0, end - 4)).split('\r\n');
  const headers: Record<string, string> = {};
  for (const line of lines) {
    const colon = line.indexOf(':');
    if (colon > 0) headers[line.slice(0, colon).trim().toLowerCase()] = line.slice(colon + 1).trim();
  }
  const length = Math.max(0, Number.parseInt(headers['content-length'] ?? '0', 10) || 0);
  if (bytes.length < end + length) return { incomplete: true };

  const [method, target = ''] = first.split(' ');
  const [path = '', ...query] = (target || '/').split('?');
  return {
    method: (method || 'GET').toUpperCase(),
    path,
    query: readQuery(query.join('?')),
    headers,
    body: bytes.slice(end, end + length),
  };
}

function headOf(status: number, headers: Headers): string {
  const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}\r\n`);
  return `HTTP/1.1 ${status} ${STATUS_TEXTS[status] ?? 'OK'}\r\n${lines.join('')}\r\n`;
}

const always = { Connection: 'close', 'Cache-Control': 'no-store', 'X-Content-Type-Options': 'nosniff' };

export function buildResponse(status: number, headers: Headers = {}, body: Uint8Array = nothing): Uint8Array {
  const head = toBytes(headOf(status, { 'Content-Length': body.length, ...always, ...headers }));
  const response = new Uint8Array(head.length + body.length);
  response.set(head);
  response.set(body, head.length);
  return response;
}

export const buildHead = (status: number, headers: Headers): Uint8Array =>
  toBytes(headOf(status, { ...always, ...headers }));

export function parseCookies(headers: Record<string, string>): Record<string, string> {
  const cookies: Record<string, string> = {};
  for (const piece of (headers['cookie'] ?? '').split(';')) {
    const equals = piece.indexOf('=');
    if (equals > 0) cookies[piece.slice(0, equals).trim()] = piece.slice(equals + 1).trim();
  }
  return cookies;
}

/** A download's name, which stays inside its quotes whatever a peer has called the file. */
export function attachment(name: string): Headers {
  // oxlint-disable-next-line no-control-regex
  const safe = name.replace(/["\\\u0000-\u001f\u007f]/g, '');
  return { 'Content-Disposition': `attachment; filename="${safe || 'file'}"` };
}
