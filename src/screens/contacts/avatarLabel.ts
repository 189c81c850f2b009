import type { AvatarIdentity } from '../../addressbook/avatarStore';
import { userPart } from '../../foundation/addressParts';
import { isPhoneNumber, phoneAvatarLabel } from '../../foundation/addresses';

/** What stands for somebody without a picture: initials, or the end of a number that nobody has named. */
export function avatarLabel({ name, uri = '' }: AvatarIdentity): string {
  const given = name?.trim() ?? '';
  const label = (!isPersonsName(given, uri) && phoneAvatarLabel(uri)) || initials(given || uri);
  return label.toUpperCase();
}

/** Names that only repeat the address, or another number, tell nothing. */
function isPersonsName(name: string, address: string): boolean {
  const echoes = [address, userPart(address)].map((text) => text.trim().toLowerCase());
  return name !== '' && !echoes.includes(name.toLowerCase()) && !isPhoneNumber(name);
}

function initials(text: string): string {
  const [first = [], second = []] = text
    .trim()
    .split(/\s+/)
    .map((word) => [...word]); // a character may take two places
  return second.length > 0 ? `${first[0]}${second[0]}` : first.slice(0, 2).join('');
}
