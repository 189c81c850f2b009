import { toHex } from '../foundation/hexadecimal';
import { phone } from '../platform/phone';

export interface DigestChallenge {
  realm: string;
  nonce: string;
  algorithm?: string;
  opaque?: string;
}

export interface DigestLogin {
  username: string;
  password: string;
  method: string;
  /** Path and query, as the request carries them. */
  uri: string;
  challenge: DigestChallenge;
}

/** Null when the header asks for nothing that a password could answer. */
export function parseDigestChallenge(header: string): DigestChallenge | null {
  const pairs = header.replace(/^\s*Digest\s+/i, '').matchAll(/([\w-]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^,]*))/g);
  const fields = new Map([...pairs].map(([, name = '', ...values]) => [name.toLowerCase(), values.join('').trim()]));
  const [realm, nonce] = [fields.get('realm'), fields.get('nonce')];
  if (!realm || !nonce) return null;
  return { realm, nonce, algorithm: fields.get('algorithm'), opaque: fields.get('opaque') };
}

/** HTTP Digest with MD5, for one request. */
export function buildDigestAuthHeader(login: DigestLogin, clientNonce = makeClientNonce()): string {
  const { username, password, method, uri, challenge } = login;
  const { realm, nonce, opaque } = challenge;
  const algorithm = challenge.algorithm?.toUpperCase() || 'MD5';
  if (algorithm !== 'MD5') throw new Error(`Unsupported digest algorithm: ${algorithm}`);

  const { md5 } = phone.crypto;
  const nonceCount = '00000001';
  const secret = md5(`${username}:${realm}:${password}`);
  const request = md5(`${method}:${uri}`);
  const response = md5([secret, nonce, nonceCount, clientNonce, 'auth', request].join(':'));
  return `Digest ${[
    `username="${username}"`,
    `realm="${realm}"`,
    `nonce="${nonce}"`,
    `uri="${uri}"`,
    'algorithm=MD5',
    'qop=auth',
    `nc=${nonceCount}`,
    `cnonce="${clientNonce}"`,
    `response="${response}"`,
    ...(opaque ? [`opaque="${opaque}"`] : []),
  ].join(', ')}`;
}

const makeClientNonce = (): string => toHex(phone.crypto.randomBytes(8));
