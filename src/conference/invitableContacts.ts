import type { Contact } from '../contacts/contact';
import { userPart } from '../foundation/addressParts';
import { isAnonymous, isConferenceUri } from '../foundation/addresses';

type Candidate = Pick<Contact, 'uri' | 'name' | 'photo' | 'email' | 'tags'>;

const NOBODY = ['blocked', 'tel', 'test'];

/** Who can take part in a conference, each once, by name. */
export function filterInvitableContacts<One extends Candidate>(contacts: readonly One[], ownAddress: string): One[] {
  const fullest = new Map<string, One>();
  for (const contact of contacts) {
    const address = contact.uri.toLowerCase();
    if (!isInvitable(address, ownAddress) || contact.tags.some((tag) => NOBODY.includes(tag))) continue;
    const known = fullest.get(address);
    if (!known || fullness(contact) > fullness(known)) fullest.set(address, contact);
  }
  return [...fullest.values()].sort((one, other) => (sortName(one) < sortName(other) ? -1 : 1));
}

const isInvitable = (address: string, ownAddress: string): boolean =>
  address.includes('@') &&
  !address.startsWith('+') &&
  address !== ownAddress.toLowerCase() &&
  !isConferenceUri(address) &&
  !isAnonymous(address);

const fullness = ({ name, photo, email }: Candidate): number =>
  (name.trim() ? 4 : 0) + (photo ? 2 : 0) + (email ? 1 : 0);

const sortName = ({ name, uri }: Candidate): string => (name || uri).toLowerCase();

/** Rooms reach telephones through them: "pstn-bridge", but not "bridget". */
export const isBridge = (address: string): boolean => /(^|[^a-z])bridge([^a-z]|$)/i.test(userPart(address));

/** Whom the user has invited there before. A room may be called "constructor". */
export const inviteesOfRoom = (parties: Record<string, string[]>, room: string): string[] =>
  Object.hasOwn(parties, userPart(room)) ? parties[userPart(room)]! : [];

/** Neither the user nor the room itself, nor whatever is no person. `address` in lower case. */
export function isRoomGuest(address: string, room: string, accountId: string): boolean {
  const user = userPart(address);
  const isRoom = user === userPart(room).toLowerCase() || address.includes('@conference.');
  return user !== '' && address !== accountId.toLowerCase() && !isRoom && !isBridge(user);
}

/** As a stored list may have them, in the order that they came in. */
export function normalizeInvitees(
  addresses: readonly string[],
  { accountId, defaultDomain }: { accountId: string; defaultDomain: string },
): string[] {
  const whole = addresses
    .map((address) => address.trim().toLowerCase())
    .filter(Boolean)
    .map((address) => (address.includes('@') || !defaultDomain ? address : `${address}@${defaultDomain}`));
  return [...new Set(whole)].filter((address) => address !== accountId.toLowerCase());
}
