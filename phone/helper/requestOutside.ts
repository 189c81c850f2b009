import { lookup } from 'node:dns/promises';
import { once } from 'node:events';
import { type IncomingMessage, request as httpRequest } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { BlockList, isIP } from 'node:net';

export interface OutsideRequest {
  url: string;
  headers: Record<string, string>;
}

export interface OutsideAnswer {
  status: number;
  headers: Record<string, string>;
  /** After all redirects. */
  url: string;
  body: Buffer;
}

const WITHIN_MS = 30_000;
const MAX_BYTES = 8 * 1024 * 1024;
const MAX_REDIRECTS = 10;

/** This computer, its neighbours, and what is no single computer. */
const inside = new BlockList();
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
] as const)
  inside.addSubnet(network, prefix, 'ipv4');
for (const [network, prefix] of [
  ['::', 127],
  ['64:ff9b::', 16],
  ['2002::', 16],
  ['fc00::', 7],
  ['fe80::', 9],
  ['ff00::', 8],
] as const)
  inside.addSubnet(network, prefix, 'ipv6');

/** Reads an address as somebody else than a browser. Only the server that the phone is made for may stand inside. */
export async function requestOutside({ url, headers }: OutsideRequest, server: string): Promise<OutsideAnswer> {
  const signal = AbortSignal.timeout(WITHIN_MS);
  let at = new URL(url);
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const response = await get(at, headers, server, signal);
    const { statusCode: status = 0, headers: received } = response;
    if (status >= 300 && status < 400 && received.location) {
      response.destroy();
      at = new URL(received.location, at);
      continue;
    }
    const texts = Object.entries(received).map(([name, value]) => [name, String(value)]);
    return { status, headers: Object.fromEntries(texts), url: at.href, body: await read(response) };
  }
  throw new Error('Too many redirects');
}

async function read(response: IncomingMessage): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of response as AsyncIterable<Buffer>) {
    size += piece.length;
    if (size > MAX_BYTES) throw new Error('The answer is too long');
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

/** The address that was looked at is the one that is asked: a second look-up could find another. */
async function get(
  url: URL,
  headers: Record<string, string>,
  server: string,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  if (!/^https?:$/.test(url.protocol)) throw new Error(`Not an address on the web: ${url.protocol}`);
  const name = url.hostname.replace(/^\[|\]$/g, '');
  const { address, family } = await lookup(name);
  if (url.origin !== server && inside.check(address, family === 6 ? 'ipv6' : 'ipv4'))
    throw new Error(`Not an address outside: ${url.hostname}`);
  const isSecure = url.protocol === 'https:';
  const request = (isSecure ? httpsRequest : httpRequest)({
    host: address,
    port: url.port || (isSecure ? 443 : 80),
    path: url.pathname + url.search,
    headers: { ...headers, host: url.host },
    signal,
    ...(isSecure && !isIP(name) && { servername: name }),
  });
  request.end();
  const [response] = (await once(request, 'response')) as [IncomingMessage];
  return response;
}
