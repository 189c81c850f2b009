import type { CallState } from '../../../nuvrartc/types';

export interface ScreenFacts {
  hasLocalMedia: boolean;
  /** The call has no picture, or the user has put it away. */
  showsAudio: boolean;
  direction: 'incoming' | 'outgoing';
  /** Null without a call. */
  state: CallState | null;
  reconnecting: boolean;
}

export type ChosenScreen = 'audio' | 'video' | 'preview' | 'opening';

export function chosenScreen({ direction, hasLocalMedia, reconnecting, showsAudio, state }: ScreenFacts): ChosenScreen {
  if (showsAudio) return 'audio';
  // What the user looked at stays until the call is placed again.
  if (state === 'terminated' && reconnecting) return 'video';
  if (!hasLocalMedia) return direction === 'outgoing' ? 'opening' : 'audio';
  return direction === 'incoming' || state === 'established' ? 'video' : 'preview';
}
