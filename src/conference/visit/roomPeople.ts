import { domainOf } from '../../foundation/addressParts';
import type { ConferenceCall, IdentityLike, Participant } from '../../nuvrartc/types';

type Known = Pick<Participant, 'identity' | 'type'> & { conference?: Pick<ConferenceCall, 'remoteIdentity'> };

/**
 * Carries the sound of telephones, and is nobody itself. Only the server says so, by its word or by an address of the
 * rooms' own: whoever could call themselves a bridge would listen unseen.
 */
export const isBridge = ({ conference, identity, type }: Known): boolean =>
  type === 'bridge' ||
  (conference !== undefined && domainOf(plainAddress(identity.uri)) === domainOf(conference.remoteIdentity.uri));

/** At a telephone or a radio: heard through the bridge, never seen. */
export const isAtTelephone = ({ type }: Pick<Participant, 'type'>): boolean => type === 'sip';

/** Somebody from a browser, without an account. */
export const isGuest = (address: string): boolean => /@guest\./i.test(address);

/** As people write it: without scheme and parameters. */
export const plainAddress = (address: string): string => address.replace(/^sips?:/i, '').split(';', 1)[0]!;

export const isSamePerson = (one: Pick<IdentityLike, 'uri'>, other: Pick<IdentityLike, 'uri'>): boolean =>
  plainAddress(one.uri) === plainAddress(other.uri);
