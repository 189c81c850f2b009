import { METADATA, PUBLIC_KEY } from '../foundation/contentTypes';

interface Circumstances {
  contentType: string;
  /** The phone tries again what could not go out before. */
  again: boolean;
  /** Public, as the peer's. Empty while the account has none. */
  ownKey: string;
  peerKey: string | null;
}

/**
 * The keys to which a text is sealed: the peer's, and the own for the user's other devices. Null: it goes in plain, as keys
 * do, for whoever lacks one could not open it.
 */
export function recipientKeys(circumstances: Circumstances): string | null {
  const { contentType, again, ownKey, peerKey } = circumstances;
  if (!peerKey || !ownKey || contentType === PUBLIC_KEY || (contentType === METADATA && !again)) return null;
  return `${ownKey}\n${peerKey}`;
}
