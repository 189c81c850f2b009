import type { Subscription } from './subscription';

/** The phone's own call screen. */
export interface CallScreen {
  setup(options: Record<string, unknown>): Promise<boolean>;
  setAvailable(available: boolean): void;
  enableConnectionService(): Promise<void>;
  toForeground(): void;
  on(event: string, handler: (payload: Record<string, unknown>) => void): Subscription;
}
