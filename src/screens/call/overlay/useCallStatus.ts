import type { CallState } from '../../../nuvrartc/types';
import type { OverlayFacts } from './CallOverlayProps';
import { callStatus } from './callStatus';
import { useCallProgress } from './useCallProgress';

/** How the call is, in one line that keeps up with it. */
export function useCallStatus(facts: OverlayFacts): { state: CallState | null; status: string } {
  const { call = null, callState, media = 'audio', remoteDisplayName, remoteUri = '' } = facts;
  const progress = useCallProgress(call, callState?.startTime ?? null);
  const status = callStatus({
    ...progress,
    media,
    name: remoteDisplayName || remoteUri,
    hasLocalMedia: Boolean(facts.localMedia),
    reconnecting: facts.reconnectingCall ?? false,
    accepting: facts.pushAcceptInProgress ?? false,
    endReason: facts.terminatedReason ?? null,
  });
  return { state: progress.state, status };
}
