import { anonymousLabel } from '../../calls/callTexts';
import { isGuest, plainAddress } from '../../conference/visit/roomPeople';
import type { Contact } from '../../contacts/contact';
import { nameFromAddress } from '../../contacts/contactAddress';
import { isAnonymous } from '../../foundation/addresses';
import { userPart } from '../../foundation/addressParts';
import type { IdentityLike } from '../../nuvrartc/types';

/** On a picture: as they call themselves, short. */
export const tileName = (identity: IdentityLike): string =>
  anonymousLabel(identity) ?? userPart(identity.displayName || identity.uri);

/** As the user knows them, else as they call themselves. */
export function knownName(
  { displayName, uri }: Pick<IdentityLike, 'uri' | 'displayName'>,
  contact: Contact | null,
): string {
  const name = contact?.name?.trim() || displayName?.trim() || '';
  return name === uri ? '' : name;
}

/** How somebody is called, for every kind of row. */
export function described(
  identity: IdentityLike,
  { lookupContact }: { lookupContact(address: string): Contact | null },
): { name: string; address: string; identity: { uri: string; name: string; photo: string | null } } {
  const uri = plainAddress(identity.uri);
  const contact = isAnonymous(uri) ? null : lookupContact(uri); // one stands for all guests
  const name =
    anonymousLabel({ displayName: identity.displayName, uri }) ??
    (knownName(identity, contact) || nameFromAddress(uri));
  return {
    name,
    address: isGuest(uri) ? 'From the web' : uri,
    identity: { uri, name, photo: contact?.photo ?? null },
  };
}
