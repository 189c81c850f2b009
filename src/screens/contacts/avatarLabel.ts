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
  const [first = '', second = ''] = text.trim().split(/\s+/);
  const initial = firstCharacter(first);
  return initial + firstCharacter(second || first.slice(initial.length));
}

/** As people see it: an emoji is one character. */
const firstCharacter = (text: string): string => characters.segment(text).containing(0)?.segment ?? '';
const characters = new Intl.Segmenter();
