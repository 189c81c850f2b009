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
  const listed = new Set(people.map(({ identity }) => plainAddress(identity.uri)));
  const isNew = ({ identity }: Participant): boolean => {
    const address = plainAddress(identity.uri);
    if (!address || listed.has(address)) return false;
    listed.add(address);
    return true;
  };
  const telephones = participants.filter((one) => isAtTelephone(one) && !isBridge(one)).filter(isNew);
  return { people, telephones, bridges: participants.filter(isBridge).filter(isNew) };
}
