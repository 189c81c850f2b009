import { phone } from '../platform/phone';
import { resolveLocalUrl } from './links';

/**
 * The path of one of the app's own documents, or null. Peers and servers can name any path in what they send, and only
 * what lies inside the documents folder may be looked at.
 */
export function ownFile(url: unknown): string | null {
  if (typeof url !== 'string') return null;
  const path = withoutDots(resolveLocalUrl<string>(url).replace(/^file:\/\//i, ''));
  return path?.startsWith(`${phone.files.documents.replace(/\/$/, '')}/`) ? path : null;
}

/** Whether it lies where the app keeps what others share in rooms. */
export const isFromRoom = (path: string): boolean => /\/conference\/[^/]+\/files\/./.test(path);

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
