import type { Belongings } from '../../foundation/belongings';
import type { ConferenceCall } from '../../nuvrartc/types';
import { isCrowd } from './headcount';

export const hasHandUp = ({ raisedHands }: ConferenceCall, id: string): boolean =>
  raisedHands.some((one) => one.id === id);

/** A hand that is still up when only two are left comes down: its button has gone. */
export function lowerLastHand(conference: ConferenceCall, owned: Belongings): void {
  let isAsked = false;
  const look = (): void => {
    if (!hasHandUp(conference, conference.id)) isAsked = false;
    else if (!isAsked && !isCrowd(conference)) {
      isAsked = true;
      conference.toggleHand();
    }
  };
  conference.on('participantLeft', look).on('raisedHands', look);
  owned.add(() => conference.off('participantLeft', look).off('raisedHands', look));
}
