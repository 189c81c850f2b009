import { useLayoutEffect, useState } from 'react';
import type { CallState, CallStateData } from '../../../nuvrartc/types';
import { phone } from '../../../platform/phone';
import { callDuration } from './callDuration';
import { shownState } from './callStatus';

/** As much of a call as its progress takes; rooms have it too. */
export interface FollowedCall {
  readonly id: string;
  readonly state: CallState | null;
  on(event: 'stateChanged', changed: Changed): unknown;
  off(event: 'stateChanged', changed: Changed): unknown;
}
type Changed = (before: CallState | null, state: CallState, data: CallStateData) => void;

export interface CallProgress {
  state: CallState | null;
  hasCall: boolean;
  /** Counts while both talk, and stands still when they have stopped. */
  talked: string | null;
}

/** Follows a call from its first ring to its end, and still tells of it when its owner has dropped it. */
export function useCallProgress(given: FollowedCall | null, startTime: Date | null): CallProgress {
  const [followed, setFollowed] = useState({ call: given, state: given?.state ?? null });
  const [talked, setTalked] = useState<string | null>(null);
  if (given && given !== followed.call) {
    setFollowed({ call: given, state: given.state });
    setTalked(null);
  }
  const { call, state } = followed;

  useLayoutEffect(() => {
    if (!call) return;
    const changed: Changed = (_, next, { code }) =>
      setFollowed((before) => ({ call, state: shownState(before.state, next, code) }));
    call.on('stateChanged', changed);
    return () => void call.off('stateChanged', changed);
  }, [call]);

  const talkingSince = state === 'established' && startTime ? startTime.getTime() : null;
  useLayoutEffect(() => {
    if (talkingSince === null) return;
    let next = 0;
    // At each full second, so that two places on one screen never differ.
    const count = (): void => {
      const ms = Date.now() - talkingSince;
      setTalked(callDuration(ms));
      next = phone.timers.after(1000 - (ms % 1000), count);
    };
    count();
    return () => phone.timers.cancel(next);
  }, [talkingSince]);
  return { state, hasCall: call !== null, talked };
}
