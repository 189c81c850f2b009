import { type RefObject, useEffect } from 'react';

const SHAKE_MS = 60;

/** Shakes the phone's picture in the rhythm of the pattern, and a real phone too. */
export function useVibration(phone: RefObject<HTMLElement | null>, pattern: readonly number[]): void {
  useEffect(() => {
    // Before the first touch the browser refuses, and complains about it in its console.
    if (navigator.userActivation.hasBeenActive) navigator.vibrate?.([...pattern]);
    let start = 0;
    const shakes = pattern.flatMap((ms, place) => {
      const delay = start;
      start += ms;
      if (place % 2) return []; // a pause
      const steps = [{ translate: '0' }, { translate: '-3px' }, { translate: '3px' }, { translate: '0' }];
      return phone.current!.animate(steps, { delay, duration: SHAKE_MS, iterations: Math.ceil(ms / SHAKE_MS) });
    });
    return () => {
      for (const shake of shakes) shake.cancel();
    };
  }, [phone, pattern]);
}
