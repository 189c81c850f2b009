import { phone } from '../platform/phone';

export interface ConferenceLink {
  nuvraDomain: string;
  conferenceRoom: string;
}

const iosCopy = /^\/var\/mobile\/Containers\/Data\/Application\/[\da-f-]+\/Documents\/(.+)$/is;
const androidCopy = /^\/data\/user\/\d+\/[^/]+\/files\/(.+)$/s;

/** A path that an earlier installation stored, as it is now: each installation has documents in another place. */
export function resolveLocalUrl<Value>(url: Value): Value | string {
  if (typeof url !== 'string' || !url) return url;
  const scheme = /^[a-z][a-z\d+.-]*:\/\//i.exec(url)?.[0] ?? '';
  const path = url.slice(scheme.length).replace(/\/{2,}/g, '/');
  const documents = phone.files.documents.replace(/\/$/, '');
  const rest = path.startsWith(documents) ? null : (iosCopy.exec(path) ?? androidCopy.exec(path))?.[1];
  return scheme + (rest ? `${documents}/${rest}` : path);
}

export function parseNuvraConferenceUrl(text: unknown): ConferenceLink | null {
  if (typeof text !== 'string' || !text.startsWith('nuvra://')) return null;
  const [nuvraDomain, ...path] = text.slice('nuvra://'.length).split('/');
  const [kind, conferenceRoom] = path.filter(Boolean);
  return nuvraDomain && kind === 'conference' && conferenceRoom ? { nuvraDomain, conferenceRoom } : null;
}

/** The id at the end of a link to somebody's call page. */
export function parseNuvraCallUrl(text: unknown): string | null {
  const rest = typeof text === 'string' ? /^https?:\/\/[^/]+\/call\/(.+)/is.exec(text)?.[1] : null;
  const id = rest?.split(/[?#]/, 1)[0]!.replace(/(?<!\/)\/+$/, '');
  return id ? decoded(id) : null;
}

/** The text without its percent escapes, or as it was when one is broken: not every app writes them right. */
export function decoded(text: string, decode: (text: string) => string = decodeURIComponent): string {
  try {
    return decode(text);
  } catch {
    return text;
  }
}
