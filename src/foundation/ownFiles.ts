import { phone } from '../platform/phone';
import { resolveLocalUrl } from './links';
import { isTelephoneUser } from './phoneNumbers';

const documents = (): string => `${phone.files.documents.replace(/\/$/, '')}/`;

/**
 * The path of one of the app's own documents, or null. Peers and servers can name any path in what they send, and only
 * what lies inside the documents folder may be looked at.
 */
export function ownFile(url: unknown): string | null {
  if (typeof url !== 'string') return null;
  const path = withoutDots(resolveLocalUrl<string>(url).replace(/^file:\/\//i, ''));
  return path?.startsWith(documents()) ? path : null;
}

/** In an account's folder, those of people and rooms lie beside backups, journals and the like. */
export const isPeersFolder = (name: string): boolean => name.includes('@') || isTelephoneUser(name);

/**
 * The file that a message names, if it lies where the app puts such files away: older versions kept records from rooms in
 * which others could name any.
 */
export function fileOfMessage(id: string, url: unknown): string | null {
  const path = ownFile(url);
  const [, peer = '', ...way] = path?.slice(documents().length).split('/') ?? [];
  const isTransfers = isPeersFolder(peer) && way.length === 2 && way[0] === id;
  const isRooms = peer === 'conference' && way.length > 2 && way[1] === 'files';
  return isTransfers || isRooms ? path : null;
}

/** How this system's views want a local file named. */
export function fileViewUrl(path: string): string {
  return phone.device.os === 'android' ? `file://${path}` : path;
}

function withoutDots(path: string): string | null {
  if (!path.startsWith('/')) return null;
  const segments: string[] = [];
  for (const segment of path.split('/')) {
    if (segment === '..') segments.pop();
    else if (segment && segment !== '.') segments.push(segment);
  }
  return `/${segments.join('/')}`;
}
