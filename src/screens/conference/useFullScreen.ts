import { useEffect, useState } from 'react';
import { hideLater } from '../call/hideLater';
import { useImmersion } from '../call/useImmersion';

const HIDE_AFTER_MS = 15_000;

interface FullScreenOptions {
  /** There is somebody to look at. */
  isPossible: boolean;
  /** When the latest one came: they are shown with the bars. */
  newestAt: number;
  /** News is read in the bar. */
  systemMessage: string | null;
  enableFullScreen(): void;
  disableFullScreen(): void;
}

/** Bars and buttons leave the picture alone after a while, and come back with a tap. */
export function useFullScreen(options: FullScreenOptions): { isFullScreen: boolean; toggleFullScreen(): void } {
  const { disableFullScreen, enableFullScreen, isPossible, newestAt, systemMessage } = options;
  const [isHidden, setHidden] = useState(false);
  const [rounds, setRounds] = useState(0);
  const [lastMessage, setLastMessage] = useState(systemMessage);
  const isNews = Boolean(systemMessage) && systemMessage !== lastMessage;
  if (systemMessage !== lastMessage) setLastMessage(systemMessage);
  if (isHidden && (!isPossible || isNews)) {
    setHidden(false);
    setRounds(rounds + 1);
  }

  useEffect(
    () => (isPossible ? hideLater(HIDE_AFTER_MS, () => setHidden(true)) : undefined),
    [isPossible, newestAt, rounds],
  );

  useImmersion(isHidden, enableFullScreen, disableFullScreen);

  return {
    isFullScreen: isHidden,
    toggleFullScreen: () => {
      if (!isHidden && !isPossible) return;
      setHidden(!isHidden);
      if (!isHidden) setRounds(rounds + 1);
    },
  };
}
