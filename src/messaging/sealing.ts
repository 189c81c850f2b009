import type { AccountKeys } from '../keys/state';
import { METADATA } from './contentTypes';

/** Keys travel in the open: whoever lacks one could not open it. */
const PUBLIC_KEY = 'text/pgp-public-key';

interface Circumstances {
  contentType: string;
  /** The phone tries again what could not go out before. */
  again: boolean;
  keys: AccountKeys | null;
  keyDifferentOnServer: boolean;
  peerKey: string | null;
}

/** The keys to which a text is sealed: the peer's, and the own for the user's other devices. Null: it goes in plain. */
export function recipientKeys(circumstances: Circumstances): string | null {
  const { contentType, again, keys, keyDifferentOnServer, peerKey } = circumstances;
  if (!peerKey || !keys?.public || contentType === PUBLIC_KEY) return null;
  if (!again && (keyDifferentOnServer || !keys.private || contentType === METADATA)) return null;
  return `${keys.public}\n${peerKey}`;
}
