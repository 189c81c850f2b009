import { decoded } from './links';
import { stripTelScheme } from './phoneNumbers';

export interface DialLink {
  scheme: string;
  /** Empty when the link names nobody. */
  target: string;
}

/** "tel:", "sip:" and the like: an address to dial, and nothing more. */
export function readDialLink(link: string): DialLink | null {
  const [, scheme, rest] = /^\s*(tel|sips?|callto):(.*)$/is.exec(link) ?? [];
  if (!scheme || rest === undefined) return null;
  const target = scheme.toLowerCase() === 'tel' ? stripTelScheme(link) : bareAddress(rest);
  return { scheme: scheme.toLowerCase(), target: target.trim() };
}

function bareAddress(text: string): string {
  const [address = ''] = text.replace(/^\/\//, '').split(/[;?]/);
  return decoded(address).replace(/\s/g, '');
}
