import { useEffect, useState } from 'react';
import { hideLater } from '../hideLater';
import { useImmersion } from '../useImmersion';

const HIDE_AFTER_MS = 4000;

export interface ControlsOptions {
  /** A question waits for its answer, next to the controls. */
  isAsking: boolean;
  isPeerSharing: boolean;
  /** News is read in the bar. */
  systemMessage: string | null;
  /** There is no picture that a tap could meet. */
  reconnectingCall: boolean;
  enableFullScreen(): void;
  disableFullScreen(): void;
}

/**
 * The controls of a video call come with news, and go by themselves. Controls that a tap has brought back stay until the
 * next tap.
 */
export function useControls(options: ControlsOptions): { isShown: boolean; toggleFullScreen(): void } {
  const { disableFullScreen, enableFullScreen, isAsking, isPeerSharing, reconnectingCall, systemMessage } = options;
  const [{ isShown: isWanted, isTimed }, setControls] = useState({ isShown: true, isTimed: !isPeerSharing });
  const isShown = isWanted || reconnectingCall;
  const [last, setLast] = useState({ isPeerSharing, systemMessage });
  if (last.isPeerSharing !== isPeerSharing || last.systemMessage !== systemMessage) {
    setLast({ isPeerSharing, systemMessage });
    const isNews = Boolean(systemMessage) && systemMessage !== last.systemMessage && !isShown;
    if (isNews || last.isPeerSharing !== isPeerSharing) setControls({ isShown: true, isTimed: !isPeerSharing });
  }

  const willHide = isShown && isTimed && !isAsking;
  useEffect(
    () => (willHide ? hideLater(HIDE_AFTER_MS, () => setControls({ isShown: false, isTimed: false })) : undefined),
    [willHide],
  );

  useImmersion(!isShown, enableFullScreen, disableFullScreen);

  return { isShown, toggleFullScreen: () => setControls({ isShown: !isShown, isTimed: false }) };
}
