import type { Contact } from '../../contacts/contact';
import { userPart } from '../../foundation/addressParts';
import type { IdentityLike } from '../../nuvrartc/types';

/** On a picture: as they call themselves, short. */
export const tileName = ({ displayName, uri }: IdentityLike): string => userPart(displayName || uri);

/** As the user knows them, else as they call themselves. */
export function knownName({ displayName, uri }: IdentityLike, contact: Contact | null): string {
  const name = contact?.name?.trim() || displayName?.trim() || '';
  return name === uri ? '' : name;
}
