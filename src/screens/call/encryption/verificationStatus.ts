import type { Contact } from '../../../contacts/contact';
import { constantTimeStringEqual } from '../../../foundation/hexadecimal';
import type { ZrtpSession } from '../../../media_security/ZrtpSession';

export type VerificationStatus = 'verified' | 'mismatch' | 'unverified';

export type Agreement = Pick<
  ZrtpSession,
  'state' | 'sas' | 'continuityState' | 'peerDeviceId' | 'localRs1' | 'provenKey'
>;

/**
 * Whether the other phone is the one whose signs the user has compared. Null while nothing proves that the call is sealed.
 * A stored key counts only when the other side has signed with it in this very call: anybody could repeat it.
 */
export function verificationStatus(
  agreement: Agreement | null,
  contact: Pick<Contact, 'localProperties' | 'publicKey'> | null,
): VerificationStatus | null {
  if (agreement?.state !== 'key-active' || !agreement.sas) return null;
  const { continuityState, localRs1, peerDeviceId, provenKey } = agreement;
  if (continuityState === 'verified' || continuityState === 'mismatch') return continuityState;
  const compared = contact?.localProperties?.zrtp?.publicKey;
  if ((peerDeviceId && !localRs1) || !compared) return 'unverified';
  if (!constantTimeStringEqual(contact.publicKey, compared)) return 'mismatch';
  return constantTimeStringEqual(provenKey, compared) ? 'verified' : 'unverified';
}
