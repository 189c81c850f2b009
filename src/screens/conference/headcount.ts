import { isAtTelephone, isBridge, plainAddress } from '../../conference/visit/roomPeople';
import type { ConferenceCall, Participant } from '../../nuvrartc/types';

/** How many others are in the room, those at telephones too. Whoever came by both roads counts once. */
export function headcount({ localIdentity, participants }: ConferenceCall, people: readonly Participant[]): number {
  const here = people.filter((one) => !isBridge(one));
  const addresses = new Set(here.map(({ identity }) => plainAddress(identity.uri)));
  const atTelephones = participants
    .filter(isAtTelephone)
    .map(({ identity }) => plainAddress(identity.uri))
    .filter((address) => address !== plainAddress(localIdentity.uri) && !addresses.has(address));
  return here.length + atTelephones.length;
}
