import type { Coordinates } from '../foundation/mapLinks';
import type { LocationPermissionLevel } from './payload';
import type { ActiveShareRow, LiveTypes, ShareKind } from './state';

/** What the user has chosen in the dialog. */
export interface ShareChoice {
  kind: ShareKind | 'once';
  durationMs: number;
  /** "2 hours", as notes say it. */
  periodLabel: string;
  /** Nobody sees the user within this distance of where they set off. */
  excludeOriginRadiusMeters: number;
  /** The user has moved the pin there. */
  manualOrigin?: Coordinates | null;
}

/** Why a share ends. */
export type StopReason =
  'user' | 'expired' | 'peer-stopped' | 'requester-deleted' | 'denied' | 'returned' | 'deleted' | 'logout' | 'no-key';

export interface StopOptions {
  reason?: StopReason;
  /** Without one, whatever runs with the contact. */
  sessionId?: string | null;
  /** Whether it is a meeting; when that isn't said, either may end. */
  meet?: boolean;
  /** Leaves no line in the chat. */
  silent?: boolean;
  /** The message whose deletion ends the share. */
  deletedId?: string;
}

export type ShareState = 'active' | 'paused' | 'stopped';

/** Everything that shares the user's place, as screens use it. All of its operations may be handed out as they are. */
export interface LocationSharingManager {
  /** By peer address: received and not answered yet. */
  readonly pendingMeetingRequests: ReadonlyMap<string, unknown>;
  readonly pendingLocationRequests: ReadonlyMap<string, unknown>;

  /** Without an address, for the open chat. */
  showShareLocationModal(uri?: string | null, liveTypes?: LiveTypes): void;
  hideShareLocationModal(): void;
  /** Done once the first position has left, or can't be found. */
  onShareLocationConfirmed(choice: ShareChoice): Promise<void>;
  /** Looks where the user is, for the dialog's map. */
  _fetchPreviewLocation(): void;
  _suppressShareLocationDisclaimer(): Promise<void>;
  /** Also renews the level in the open dialog. */
  getLocationPermissionStatus(): Promise<LocationPermissionLevel>;
  getStartableLiveTypes(uri: string): LiveTypes;
  /** Asks the contact where they are. */
  requestPeerLocation(uri: string): void;

  stopLocationSharing(uri: string, options?: StopOptions): void;
  /** False when this phone runs no such share. */
  pauseLocationSharing(uri: string, sessionId?: string | null): boolean;
  resumeLocationSharing(uri: string, sessionId?: string | null): boolean;
  getLocationShareState(uri: string, sessionId?: string | null): ShareState;
  hasStoppableSessionForBubble(uri: string, sessionId: string, meet: boolean): boolean;
  /** The same list as `shareRows`. */
  getActiveSharesRowsForModal(): readonly ActiveShareRow[];
  _dumpActiveShareSessions(): void;

  isMeetingRequestAcceptable(requestId: string, expiresAt: number | null): boolean;
  /** Whether the user, or time, has answered the request already. */
  isRequestHandled(id: string): boolean;
  /** Done when everybody has been told, or can't be. */
  stopAllSharesForLogout(): Promise<void>;
}
