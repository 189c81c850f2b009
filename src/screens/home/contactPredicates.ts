import type { Contact } from '../../contacts/contact';
import { isAnonymous, isConferenceUri as isConference, isPhoneNumber } from '../../foundation/addresses';
import { userPart } from '../../foundation/addressParts';

/** Which actions the home screen offers for a contact. */

type Addressed = Pick<Contact, 'uri'> | null | undefined;

/** Rooms of every server, not only of the user's own. */
export const isConferenceUri = (address: string): boolean => isConference(address);

export const isAnonymousUri = (address: string): boolean => isAnonymous(address);

/** Without the "tel:" of a link, in which a number may come as well. */
export function isLeadingPhoneNumberUri(address: string): boolean {
  return isPhoneNumber(address) && /^[0+]/.test(userPart(address));
}

export const contactHasPublicKey = (contact: Pick<Contact, 'publicKey'> | null): boolean => Boolean(contact?.publicKey);

/** Voice memos are files: they need somebody who reads the app's messages. */
export function canReceiveVoiceMemo(contact: Addressed): boolean {
  if (!contact?.uri) return false;
  return !isConferenceUri(contact.uri) && !isAnonymousUri(contact.uri) && !isLeadingPhoneNumberUri(contact.uri);
}

/** A place is only told to those for whom it can be sealed. */
export const canShareLocationWith = (contact: Pick<Contact, 'uri' | 'publicKey'> | null): boolean =>
  canReceiveVoiceMemo(contact) && contactHasPublicKey(contact);
