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

export interface LocationEngineLike {
  /** By peer address: received and not answered yet. */
  readonly pendingMeetingRequests: ReadonlyMap<string, unknown>;
  readonly pendingLocationRequests: ReadonlyMap<string, unknown>;
  /** Whether the user, or time, has answered the request already. */
  isRequestHandled(id: string): boolean;
  stopAllSharesForLogout(): void;
}
