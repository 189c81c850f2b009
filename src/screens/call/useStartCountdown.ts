import { useEffect, useEffectEvent, useState } from 'react';
import { timestampedLog } from '../../foundation/log';
import { phone } from '../../platform/phone';

export interface CountdownOptions {
  seconds: number;
  /** The call waits for its start. */
  awaits: boolean;
  /** While the user chooses something, the clock stands still. */
  isPaused: boolean;
  /** Names the screen in the log. */
  screen: string;
  start(): void;
}

export interface StartCountdown {
  secondsLeft: number;
  /** What the clock began with, or went on with after a pause. */
  total: number;
  /** The user won't wait. */
  startNow(): void;
  /** The call won't start by itself any more. */
  cancel(): void;
}

/** Starts a call after some seconds, in which the user may still think better of it. */
export function useStartCountdown({ awaits, isPaused, screen, seconds, start }: CountdownOptions): StartCountdown {
  const [clock, setClock] = useState({ awaits, isPaused, left: seconds, total: seconds, isCancelled: false });
  if (awaits !== clock.awaits) setClock({ awaits, isPaused, left: seconds, total: seconds, isCancelled: false });
  else if (isPaused !== clock.isPaused) setClock({ ...clock, isPaused, total: isPaused ? clock.total : clock.left });
  const { isCancelled, left, total } = clock;
  const runs = awaits && !isPaused && !isCancelled;
  const note = (...values: unknown[]): void => timestampedLog(`[${screen}] [countdown]`, ...values);

  const runsFrom = useEffectEvent(() => note('runs, seconds left:', left));
  useEffect(() => {
    if (!runs) return;
    runsFrom();
    const timer = phone.timers.every(1000, () => setClock((now) => ({ ...now, left: Math.max(0, now.left - 1) })));
    return () => phone.timers.cancel(timer);
  }, [runs]);

  const isOver = runs && left === 0;
  const ranOut = useEffectEvent(() => {
    note('is over: the call starts');
    start();
  });
  useEffect(() => {
    if (isOver) ranOut();
  }, [isOver]);

  const cancel = (): void => setClock((now) => ({ ...now, isCancelled: true }));
  const startNow = (): void => {
    note('user tapped Start now');
    cancel();
    start();
  };
  return { secondsLeft: left, total, startNow, cancel };
}
