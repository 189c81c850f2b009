import type { RoomPerson } from '../../nuvrartc/types';
import { tileName } from './personNames';

export type SpeakerMode = 'grid' | 'one' | 'two';

export interface SpeakerChoice {
  mode: SpeakerMode;
  slots: [RoomPerson | null, RoomPerson | null];
}

const isSame = (one: RoomPerson | null, other: RoomPerson): boolean => one?.id === other.id;

export const choiceOf = (speakers: readonly RoomPerson[]): SpeakerChoice => ({
  mode: speakers.length > 1 ? 'two' : speakers.length === 1 ? 'one' : 'grid',
  slots: [speakers[0] ?? null, speakers[1] ?? null],
});

export const withMode = ({ slots: [first, second] }: SpeakerChoice, mode: SpeakerMode): SpeakerChoice => ({
  mode,
  slots: mode === 'grid' ? [null, null] : mode === 'one' ? [first, null] : [first, second],
});

/** Whoever is picked in one column leaves the other. Of two speakers, a second tap takes one away again. */
export function withPick(choice: SpeakerChoice, person: RoomPerson, column: 0 | 1): SpeakerChoice {
  if (choice.mode === 'one') return { ...choice, slots: [person, null] };
  const other = choice.slots[1 - column]!;
  const picked = isSame(choice.slots[column], person) ? null : person;
  const rest = isSame(other, person) ? null : other;
  return { ...choice, slots: column === 0 ? [picked, rest] : [rest, picked] };
}

export const speakersIn = ({ slots }: SpeakerChoice): RoomPerson[] => slots.filter((one) => one !== null);

export const isComplete = (choice: SpeakerChoice): boolean =>
  speakersIn(choice).length === { grid: 0, one: 1, two: 2 }[choice.mode];

/** By name, whatever its case. */
export const byName = (people: readonly RoomPerson[]): RoomPerson[] =>
  people
    .map((person) => ({ person, name: tileName(person.identity).toLowerCase() }))
    .sort((one, other) => Number(one.name > other.name) - Number(one.name < other.name))
    .map(({ person }) => person);
