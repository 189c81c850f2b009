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
  return second ? beginning(first, 1) + beginning(second, 1) : beginning(first, 2);
}

/** Counted as people see them: an emoji is one character. */
const characters = new Intl.Segmenter();
const beginning = (word: string, count: number): string =>
  Array.from(characters.segment(word), ({ segment }) => segment)
    .slice(0, count)
    .join('');
