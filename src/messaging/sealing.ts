import { METADATA, PUBLIC_KEY } from '../foundation/contentTypes';
import { parseMetadataRecord } from './metadataRecords';

interface Circumstances {
  contentType: string;
  text: string;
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
  const { contentType, again, ownKey, peerKey, text } = circumstances;
  const isPlain = contentType === PUBLIC_KEY || (contentType === METADATA && !again && !isPrivate(text));
  return peerKey && ownKey && !isPlain ? `${ownKey}\n${peerKey}` : null;
}

/** Of all that is noted about messages, only this is what somebody has written, or how they have sounded. */
const isPrivate = (note: string): boolean => ['label', 'peaks'].includes(parseMetadataRecord(note)?.action ?? '');
