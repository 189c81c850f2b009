import { callingNumber } from '../../../calls/callerRules';
import type { Contact } from '../../../contacts/contact';
import type { CallState } from '../../../nuvrartc/types';
import type { Form } from './AudioCallView';

export type AudioCallButton = 'chat' | 'mute' | 'route' | 'record' | 'info' | 'keypad' | 'video' | 'hangup' | 'cancel';

export interface ButtonFacts {
  state: CallState | null;
  reconnecting: boolean;
  remoteUri: string;
  contact: Pick<Contact, 'tags'> | null;
  /** The call can carry video. */
  canShowVideo: boolean;
  form: Form;
  /** It is written down, or will be. */
  isRecorded: boolean;
}

/** The buttons under an audio call, from left to right. The last one is red and ends it. */
export function offeredButtons(facts: ButtonFacts): AudioCallButton[] {
  const { canShowVideo, contact, form, isRecorded, reconnecting, remoteUri, state } = facts;
  if (state === 'terminated' && !reconnecting) return ['cancel'];
  const isAnswered = state === 'accepted' || state === 'established' || state === 'early-media';
  if (!isAnswered || reconnecting) return ['route', 'cancel'];
  const isNumber = callingNumber(remoteUri) !== null;
  const is = (tag: string): boolean => contact?.tags.includes(tag) ?? false;
  const offered: Record<Exclude<AudioCallButton, 'cancel'>, boolean> = {
    chat: !(contact && (isNumber || is('conference'))),
    mute: true,
    route: true,
    // Elsewhere, the recording has a place of its own. A folded phone has room for neither, but nobody records unseen.
    record: form === 'flat' || (form === 'folded' && isRecorded),
    info: form === 'flat',
    keypad: isNumber || is('tel'),
    video: canShowVideo && state === 'established' && !isNumber,
    hangup: true,
  };
  return (Object.keys(offered) as (keyof typeof offered)[]).filter((button) => offered[button]);
}
