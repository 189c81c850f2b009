const identity = /^(urn:uuid:)?[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/i;
const ipv4 = /^\d{1,3}(\.\d{1,3}){3}$/;
const privateIpv4 = /^(0|10|127|169\.254|172\.(1[6-9]|2\d|3[01])|192\.168)\./;

export function isLocalDomain(address: string): boolean {
  return address.trim().toLowerCase().endsWith('@local');
}

export function isIpDomain(address: string): boolean {
  const at = address.lastIndexOf('@');
  if (at < 0) return false;
  const host = address.slice(at + 1).trim();
  return (host.includes('[') && host.includes(']')) || ipv4.test(host.split(':', 1)[0]!);
}

/** Addresses that mean something only on the local network, so no server should hear of them. */
export function isLanAddress(address: string): boolean {
  const [plain = ''] = address
    .trim()
    .replace(/^(sips?|tel):/i, '')
    .split(';', 1);
  if (identity.test(plain)) return true;
  const at = plain.lastIndexOf('@');
  if (at < 0) return false;
  const host = bareHost(plain.slice(at + 1));
  return isPrivateIpv4(host) || isPrivateIpv6(host) || host === 'local' || host.endsWith('.local');
}

function bareHost(text: string): string {
  const host = text.trim().toLowerCase();
  const bracketed = /^\[([^\]]*)/.exec(host);
  if (bracketed) return bracketed[1]!;
  const [name = '', ...ports] = host.split(':');
  return ports.length === 1 ? name : host; // more colons: a bare IPv6 address
}

function isPrivateIpv4(host: string): boolean {
  if (!ipv4.test(host)) return false;
  const bytes = host.split('.').map(Number);
  return bytes.every((byte) => byte < 256) && privateIpv4.test(bytes.join('.'));
}

function isPrivateIpv6(host: string): boolean {
  if (!host.includes(':')) return false;
  if (host === '::' || host === '::1') return true;
  if (host.startsWith('::ffff:')) return isPrivateIpv4(host.slice('::ffff:'.length));
  return /^(fe[89ab][\da-f]?|f[cd][\da-f]{0,2}):/.test(host);
}
