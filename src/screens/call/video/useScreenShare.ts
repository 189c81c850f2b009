import { useEffect, useEffectEvent } from 'react';
import { useBelongings } from '../../../core/ui/screen';
import type { Call } from '../../../nuvrartc/types';
import { ScreenShare } from './ScreenShare';
import { useCallEvent } from './useCallNews';

/** After a visit to another screen, this one is drawn first. */
const START_AFTER_MS = 400;

export interface OwnScreen {
  isSharing: boolean;
  /** Starts, or stops. */
  selectScreenShare(): void;
  stopScreenShare(): void;
}

/** The user's screen in a call. What is shared goes on without this. */
export function useScreenShare(call: Call | null, leave: () => void): OwnScreen {
  const owned = useBelongings();
  const start = (): void => {
    // The other side looks at the phone now, not at the call: the user goes back to the chat.
    if (call) void ScreenShare.start(call, () => owned.lasts && leave());
  };

  useCallEvent<{ callId: string; requestId: string }>(call, 'nuvraScreenShareRequested', () => {
    if (call && takePending(call)) start();
  });
  const resume = useEffectEvent(() => {
    if (call && takePending(call)) start();
  });
  useEffect(() => {
    return call?._nuvraPendingScreenShareStart ? owned.after(START_AFTER_MS, resume) : undefined;
  }, [call, owned]);

  const stop = (): void => call?._nuvraScreenShare?.stop();
  return {
    isSharing: Boolean(call?._nuvraScreenShare),
    selectScreenShare: () => (call?._nuvraScreenShare ? stop() : start()),
    stopScreenShare: stop,
  };
}

/** Whichever screen comes first keeps the user's promise. */
function takePending(call: Call): boolean {
  const isPending = call._nuvraPendingScreenShareStart !== undefined;
  delete call._nuvraPendingScreenShareStart;
  return isPending;
}
