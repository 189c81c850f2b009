import { userPart } from '../../foundation/addressParts';

/** The same room number for both, whichever of the two starts the conference. */
export function roomOfTwo(accountId: string, contactAddress: string): string {
  const names = [userPart(accountId) || 'me', userPart(contactAddress) || 'peer'];
  const joined = names
    .map((name) => name.toLowerCase())
    .sort()
    .join('|');
  return roomNumber(joined);
}

/** djb2 over UTF-16 code units: other devices compute the same nine digits. */
export function roomNumber(text: string): string {
  let hash = 5381;
  for (let place = 0; place < text.length; place += 1) hash = (Math.imul(hash, 33) + text.charCodeAt(place)) | 0;
  return String((hash >>> 0) % 1_000_000_000).padStart(9, '0');
}
