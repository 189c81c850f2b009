import { isConferenceUri } from '../../foundation/addresses';
import type { IdentityLike, Participant } from '../../nuvrartc/types';

type Known = Pick<Participant, 'identity'> & Partial<Pick<Participant, 'type'>>;

/** Carries the sound of telephones, and is nobody itself. */
export const isBridge = ({ identity, type }: Known): boolean =>
  type === 'bridge' || isConferenceUri(plainAddress(identity.uri)) || /\bbridge\b/i.test(identity.displayName ?? '');

/** At a telephone or a radio: heard through the bridge, never seen. */
export const isAtTelephone = ({ type }: Pick<Participant, 'type'>): boolean => type === 'sip';

/** Somebody from a browser, without an account. */
export const isGuest = (address: string): boolean => /@guest\./i.test(address);

/** As people write it: without scheme and parameters. */
export const plainAddress = (address: string): string => address.replace(/^sips?:/i, '').split(';', 1)[0]!;

export const isSamePerson = (one: Pick<IdentityLike, 'uri'>, other: Pick<IdentityLike, 'uri'>): boolean =>
  plainAddress(one.uri) === plainAddress(other.uri);
