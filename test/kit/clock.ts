import { onTestFinished, vi } from 'vitest';

/** The clock stands still until the test moves it, so that a busy computer changes no duration. Timers run on. */
export function stopClock(): void {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
}

export const passTime = (ms: number): void => void vi.setSystemTime(Date.now() + ms);
