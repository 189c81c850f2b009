import type { PhoneBookEntry } from '../../../contacts/state';
import { isAnonymous } from '../../../foundation/addresses';
import { userPart } from '../../../foundation/addressParts';
import type { IdentityLike } from '../../../nuvrartc/types';

export interface PeerFacts {
  address: string;
  /** As the call brings it. */
  identity: IdentityLike | null;
  contactName: string | null;
  phoneBook: readonly PhoneBookEntry[];
}

export interface ShownPeer {
  uri: string;
  name: string | null;
  photo: string | null;
}

/** Whom the screens show. A name that only repeats the address is none. */
export function shownPeer({ address, contactName, identity, phoneBook }: PeerFacts): ShownPeer {
  const repeated = [address.toLowerCase(), userPart(address).toLowerCase()];
  const isName = (text: string | null | undefined): text is string => !!text && !repeated.includes(text.toLowerCase());
  const called = identity?.displayName;
  const named = (name: string | null): ShownPeer => ({ uri: address, name, photo: null });

  // Every anonymous caller has the same address, so a contact says less of them than they do themselves.
  if (isAnonymous(address)) return named([called, contactName].find(isName) ?? 'Anonymous caller');
  if (isName(contactName)) return named(contactName);
  const number = /^[+0]\d+$/.exec(userPart(address))?.[0];
  const entry = phoneBook.find(({ uri }) => uri === (number ?? address));
  if (entry) return { uri: number ?? address, name: entry.name, photo: entry.photo };
  if (number) return { uri: number, name: number, photo: null };
  return named(isName(called) ? called : contactName || called || address || null);
}
