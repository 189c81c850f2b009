import type { Sounds } from '../../src/platform/sounds';

/** The app's lists begin with a pause, the body's with the first shake. */
export const vibration = (vibrate: (pattern: number[]) => void): Pick<Sounds, 'vibrate' | 'cancelVibration'> => ({
  vibrate: (pattern) => vibrate(typeof pattern === 'number' ? [pattern] : [0, ...pattern]),
  cancelVibration: () => vibrate([]),
});
