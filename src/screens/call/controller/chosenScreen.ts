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
  // The audio screen would only flash up before the camera's picture; it stays for the seconds that a redial takes.
  if (!hasLocalMedia) return direction === 'outgoing' && wantsVideo && !reconnecting ? 'opening' : 'audio';
  if (showsAudio) return 'audio';
  const hasPicture = direction === 'incoming' || state === 'established' || (state === 'terminated' && reconnecting);
  return hasPicture ? 'video' : 'preview';
}
