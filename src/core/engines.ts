import type { Call } from '../nuvrartc/types';

/** The engines that the root owns, as far as the root itself uses them. Until an engine is built, its place is empty. */
export interface CallManagerLike {
  readonly calls: ReadonlyMap<string, Call>;
  backToForeground(): void;
  heartbeat(): void;
  setAvailable(available: boolean): void;
  destroy(): void;
}

export interface LocationEngineLike {
  /** By peer address: received and not answered yet. */
  readonly pendingMeetingRequests: ReadonlyMap<string, unknown>;
  readonly pendingLocationRequests: ReadonlyMap<string, unknown>;
  stopAllSharesForLogout(): void;
}

/** The place on the screen where short notices appear, one at a time. */
export interface NoticeArea {
  postSystemNotification(title: string, options?: { body?: string }): void;
  removeNotification(): void;
}
