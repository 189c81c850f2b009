import type { CallState } from '../../../nuvrartc/types';

export interface ScreenFacts {
  hasLocalMedia: boolean;
  /** The call has no picture, or the user has put it away. */
  showsAudio: boolean;
  direction: 'incoming' | 'outgoing';
  /** Null without a call. */
  state: CallState | null;
  reconnecting: boolean;
  /** The user has asked for a video call. */
  wantsVideo: boolean;
}

export type ChosenScreen = 'audio' | 'video' | 'preview' | 'opening';

export function chosenScreen(facts: ScreenFacts): ChosenScreen {
  const { direction, hasLocalMedia, reconnecting, showsAudio, state, wantsVideo } = facts;
  const isLost = state === 'terminated' && reconnecting;
  // What the user looked at stays until the call is placed again.
  if (!hasLocalMedia && !isLost) return direction === 'outgoing' && wantsVideo ? 'opening' : 'audio';
  if (showsAudio) return 'audio';
  return isLost || direction === 'incoming' || state === 'established' ? 'video' : 'preview';
}
