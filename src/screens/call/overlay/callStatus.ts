import { titleCase } from '../../../foundation/texts';
import type { CallState } from '../../../nuvrartc/types';

export interface StatusFacts {
  /** As `shownState` has it; null without a call, or before its first state. */
  state: CallState | null;
  hasCall: boolean;
  /** How long both have talked, as text; after the end, how long they had. */
  talked: string | null;
  media: 'audio' | 'video';
  hasLocalMedia: boolean;
  reconnecting: boolean;
  /** The user has accepted a call that isn't here yet. */
  accepting: boolean;
  endReason: string | null;
  /** The other side, as far as it is known. */
  name: string;
}

/** Once the other phone rings, further steps on the way there don't unmake that. */
export function shownState(before: CallState | null, state: CallState, code?: number): CallState {
  const rings = before === 'ringing' || code === 110 || code === 180;
  return state === 'proceeding' && rings ? 'ringing' : state;
}

/** One line that tells how the call is. */
export function callStatus(facts: StatusFacts): string {
  const { accepting, endReason, hasCall, hasLocalMedia, media, name, reconnecting, state, talked } = facts;
  if (state === 'established') return talked ?? '00:00';
  if (reconnecting) return 'Media lost. Reconnecting...';
  switch (state) {
    case 'terminated':
      return talked ? `Call ended after ${talked}` : endReason || 'Contacting server...';
    case 'incoming':
      return 'Connecting...';
    case 'accepted':
      return `Waiting for ${media}...`;
    case 'progress':
      return endReason || 'Call in progress...';
    case null:
      break;
    default:
      return titleCase(state);
  }
  if (hasCall) return hasLocalMedia ? 'Contacting server...' : endReason || 'Getting local media...';
  if (accepting) return 'Accepting call…';
  return name ? `Calling ${name}…` : 'Starting call...';
}
