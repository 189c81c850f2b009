import type { ConferenceCall } from '../../nuvrartc/types';
import { isAtTelephone, isBridge, plainAddress } from './roomPeople';

/** How many others are in the room, those at telephones too. Whoever came by both roads counts once. */
export function headcount({ localIdentity, participants }: ConferenceCall): number {
  const people = participants.filter((one) => !isBridge(one));
  const here = people.filter((one) => !isAtTelephone(one));
  const addresses = new Set(
    [localIdentity, ...here.map(({ identity }) => identity)].map(({ uri }) => plainAddress(uri)),
  );
  const atTelephones = people.filter((one) => isAtTelephone(one) && !addresses.has(plainAddress(one.identity.uri)));
  return here.length + atTelephones.length;
}

/** Two people need no raised hands, and nobody to mute them all. */
export const isCrowd = (conference: ConferenceCall): boolean => headcount(conference) > 1;
