import type { Call } from '../nuvrartc/types';

/** The engines that the root owns, as far as the root itself uses them. Until an engine is built, its place is empty. */
export interface CallManagerLike {
  /** By call UUID. */
  readonly _calls: ReadonlyMap<string, Call>;
  readonly countCalls: number;
  backToForeground(): void;
  heartbeat(): void;
  setAvailable(available: boolean): void;
  destroy(): void;
}
