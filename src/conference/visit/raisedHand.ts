import type { Belongings } from '../../foundation/belongings';
import type { ConferenceCall } from '../../nuvrartc/types';
import { isBridge } from './roomPeople';

/** Everybody who can speak, the user among them. */
export const headcountOf = ({ participants }: Pick<ConferenceCall, 'participants'>): number =>
  participants.filter((one) => !isBridge(one)).length + 1;

export const hasOwnHandUp = ({ id, raisedHands }: Pick<ConferenceCall, 'id' | 'raisedHands'>): boolean =>
  raisedHands.some((one) => one.id === id);

/** Two people need no hands: one that is still up goes down, with one request. */
export function lowerForgottenHand(conference: ConferenceCall, owned: Belongings): void {
  let isAsked = false;
  const look = (): void => {
    const isUp = hasOwnHandUp(conference);
    if (!isUp) isAsked = false;
    if (!isUp || isAsked || headcountOf(conference) > 2) return;
    isAsked = true;
    conference.toggleHand();
  };
  conference.on('participantLeft', look).on('raisedHands', look);
  owned.add(() => conference.off('participantLeft', look).off('raisedHands', look));
}
