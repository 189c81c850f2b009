import { atDomain, domainOf, userPart } from '../foundation/addressParts';
import { isPhoneNumber } from '../foundation/addresses';
import { shortAddress } from '../foundation/phoneNumbers';
import type { Row } from '../platform/database';

/** The way an address is written, as a rule that leads from any form to the wanted one. */
export type AddressForm = (address: string) => string;

const OLD_ROOM_DOMAIN = 'videoconference.';

/** Rooms have moved from "videoconference." to "conference.", with the rest of their domain. */
export function roomForm(address: string): string {
  const domain = domainOf(address);
  if (!domain.startsWith(OLD_ROOM_DOMAIN)) return address.trim();
  return `${userPart(address).trim().toLowerCase()}@${domain.slice('video'.length)}`;
}

/** What a contact's row must hold after the move, or null when it does already. */
export function movedRow(row: Row, form: AddressForm): { uri: string; uris: string } | null {
  const uri = form(String(row['uri'] ?? ''));
  const others = splitUris(row).map(form).filter(Boolean);
  const uris = [...new Set(others)].filter((address) => address !== uri).join(',');
  return uri === (row['uri'] ?? '') && uris === (row['uris'] ?? '') ? null : { uri, uris };
}

export function splitUris(row: Row): string[] {
  return String(row['uris'] ?? '').split(',');
}

/** What else somebody can be reached at, with every number in its one form. */
export const completedUris = (row: Row, form: AddressForm): string =>
  [...new Set(splitUris(row).map((one) => (isPhoneNumber(one) ? form(one) : one)))].join();

export interface Completed {
  uri: string;
  uris: string;
  name: string;
}

/** A contact's own name stays; one that only repeated the old address follows the new one. Null when all is well. */
export function completedRow(row: Row, form: AddressForm, domain: string): Completed | null {
  const [old, name] = [String(row['uri']), String(row['name'] ?? '')];
  const stored = form(old);
  const uri = atDomain(stored) || isPhoneNumber(stored) ? stored : `${stored}@${domain}`;
  const uris = completedUris(row, form);
  const echoes = [old, userPart(old), uri, userPart(uri)].map((one) => one.toLowerCase());
  const short = shortAddress(uri);
  const isOther = !atDomain(old) || /^[0+]/.test(old); // else only a further number may change
  const isEcho = isOther && echoes.includes(name.trim().toLowerCase()) && name.trim() !== short;
  const isWhole = uri === old && uris === String(row['uris'] ?? '');
  return isWhole && !isEcho ? null : { uri, uris, name: isEcho ? short : name };
}
