import { isAtTelephone, isBridge, plainAddress } from '../../conference/visit/roomPeople';
import type { Participant } from '../../nuvrartc/types';

export interface AudioRows {
  /** Who came last, first. */
  people: Participant[];
  bridges: Participant[];
  telephones: Participant[];
}

interface RoomPeople {
  /** Everybody the room names. */
  participants: readonly Participant[];
  /** By participant id. */
  joinedAt: ReadonlyMap<string, number>;
}

/** Everybody else in the room, each once, whatever road they came by. */
export function audioRows({ joinedAt, participants }: RoomPeople): AudioRows {
  const since = ({ id }: Participant): number => joinedAt.get(id) ?? 0;
  const people = participants
    .filter((one) => !isAtTelephone(one) && !isBridge(one))
    .sort((one, other) => since(other) - since(one));
  const addresses = (of: readonly Participant[]): Set<string> =>
    new Set(of.map(({ identity }) => plainAddress(identity.uri)));
  const here = addresses(people);
  // Behind one number there may be many telephones.
  const telephones = participants.filter(
    (one) => isAtTelephone(one) && !isBridge(one) && one.identity.uri && !here.has(plainAddress(one.identity.uri)),
  );
  const listed = addresses([...people, ...telephones]);
  const bridges = participants.filter(isBridge).filter(({ identity }) => {
    const address = plainAddress(identity.uri);
    if (!address || listed.has(address)) return false;
    listed.add(address);
    return true;
  });
  return { people, telephones, bridges };
}
