import { ownFile } from '../foundation/ownFiles';
import { phone } from '../platform/phone';

/** One segment of a path, which also fits between the quotes of a header. */
export function safeSeg(text: string): string {
  // oxlint-disable-next-line no-control-regex
  const safe = text.replace(/[/\\:*?"<>|\u0000-\u001f\u007f]/g, '_').trim();
  return /^\.*$/.test(safe) ? '_' : safe;
}

/** What is known of a file stands beside it. */
export const sidecarName = (transferId: string): string => `${safeSeg(transferId)}.metadata.json`;

/** Null for a file that isn't one of the account's own: peers can name any path. */
export function relPathFromLocalUrl(localUrl: string, account: string): string | null {
  const path = ownFile(localUrl);
  const documents = `${phone.files.documents.replace(/\/$/, '')}/`;
  return path?.startsWith(`${documents}${account}/`) ? path.slice(documents.length) : null;
}
