import { callingNumber } from '../../../calls/callerRules';
import type { Contact } from '../../../contacts/contact';
import type { CallState } from '../../../nuvrartc/types';

export type AudioCallButton = 'chat' | 'mute' | 'route' | 'record' | 'info' | 'keypad' | 'video' | 'hangup' | 'cancel';

export interface ButtonFacts {
  state: CallState | null;
  reconnecting: boolean;
  remoteUri: string;
  contact: Pick<Contact, 'tags'> | null;
  /** The call can carry video. */
  canShowVideo: boolean;
  /** A phone on its side has no room for the recording's own place. */
  isFlat: boolean;
}

/** The buttons under an audio call, from left to right. The last one is red and ends it. */
export function offeredButtons(facts: ButtonFacts): AudioCallButton[] {
  const { canShowVideo, contact, isFlat, reconnecting, remoteUri, state } = facts;
  if (state === 'terminated' && !reconnecting) return ['cancel'];
  const isAnswered = state === 'accepted' || state === 'established' || state === 'early-media';
  if (!isAnswered || reconnecting) return ['route', 'cancel'];
  const isNumber = callingNumber(remoteUri) !== null;
  const is = (tag: string): boolean => contact?.tags.includes(tag) ?? false;
  const offered: Record<Exclude<AudioCallButton, 'cancel'>, boolean> = {
    chat: !(contact && (isNumber || is('conference'))),
    mute: true,
    route: true,
    record: isFlat,
    info: isFlat,
    keypad: isNumber || is('tel'),
    video: canShowVideo && state === 'established' && !isNumber,
    hangup: true,
  };
  return (Object.keys(offered) as (keyof typeof offered)[]).filter((button) => offered[button]);
}
