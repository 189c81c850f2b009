import { userPart } from '../../foundation/addressParts';
import { isConferenceUri } from '../../foundation/addresses';
import type { IdentityLike, Participant } from '../../nuvrartc/types';

type Known = Pick<Participant, 'identity'> & Partial<Pick<Participant, 'type'>>;

/** Carries the sound of telephones, and is nobody itself. */
export const isBridge = ({ identity, type }: Known): boolean =>
  type === 'bridge' || isConferenceUri(plainAddress(identity.uri)) || isNamedBridge(identity);

/** Anybody may call themselves so, and would listen unseen: the server must have given out the address for it, too. */
const isNamedBridge = ({ displayName, uri }: IdentityLike): boolean =>
  /\bbridge\b/i.test(displayName ?? '') && /^(?:pstn|(?:pstn-)?bridge)$/i.test(userPart(plainAddress(uri)));

/** At a telephone or a radio: heard through the bridge, never seen. */
export const isAtTelephone = ({ type }: Pick<Participant, 'type'>): boolean => type === 'sip';

/** Somebody from a browser, without an account. */
export const isGuest = (address: string): boolean => /@guest\./i.test(address);

/** As people write it: without scheme and parameters. */
export const plainAddress = (address: string): string => address.replace(/^sips?:/i, '').split(';', 1)[0]!;

export const isSamePerson = (one: Pick<IdentityLike, 'uri'>, other: Pick<IdentityLike, 'uri'>): boolean =>
  plainAddress(one.uri) === plainAddress(other.uri);
