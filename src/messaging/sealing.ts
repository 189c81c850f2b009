import { METADATA, PUBLIC_KEY } from '../foundation/contentTypes';
import type { AccountKeys } from '../keys/state';

interface Circumstances {
  contentType: string;
  /** The phone tries again what could not go out before. */
  again: boolean;
  keys: AccountKeys | null;
  keyDifferentOnServer: boolean;
  peerKey: string | null;
}

/**
 * The keys to which a text is sealed: the peer's, and the own for the user's other devices. Null: it goes in plain, as keys
 * do, for whoever lacks one could not open it.
 */
export function recipientKeys(circumstances: Circumstances): string | null {
  const { contentType, again, keys, keyDifferentOnServer, peerKey } = circumstances;
  if (!peerKey || !keys?.public || contentType === PUBLIC_KEY) return null;
  if (!again && (keyDifferentOnServer || !keys.private || contentType === METADATA)) return null;
  return `${keys.public}\n${peerKey}`;
}
