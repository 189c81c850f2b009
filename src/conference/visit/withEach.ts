import type { Belongings } from '../../foundation/belongings';
import type { ConferenceCall, Participant } from '../../nuvrartc/types';

/**
 * Meets everybody in the room once, also those who were there first, and takes leave of them when they go: `meet` answers
 * how.
 */
export function withEach(
  conference: ConferenceCall,
  owned: Belongings,
  meet: (participant: Participant, hasJustCome: boolean) => (() => void) | undefined,
): void {
  const farewells = new Map<Participant, (() => void) | undefined>();
  const met = (participant: Participant, hasJustCome: boolean): void => {
    if (!farewells.has(participant)) farewells.set(participant, meet(participant, hasJustCome));
  };
  const joined = (participant: Participant): void => met(participant, true);
  const left = (participant: Participant): void => {
    farewells.get(participant)?.();
    farewells.delete(participant);
  };
  /** The room tells who is there before it lets the user in. */
  const stateChanged = (): void => {
    for (const participant of conference.participants) met(participant, false);
  };
  conference.on('participantJoined', joined).on('participantLeft', left).on('stateChanged', stateChanged);
  stateChanged();
  owned.add(() => {
    conference.off('participantJoined', joined).off('participantLeft', left).off('stateChanged', stateChanged);
    for (const farewell of farewells.values()) farewell?.();
    farewells.clear();
  });
}
