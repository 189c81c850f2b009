import type { Coordinates } from '../foundation/mapLinks';
import type { LocationPayload, LocationPermissionLevel } from './payload';

export interface RequestDialog {
  show: boolean;
  fromUri: string | null;
  requestId: string | null;
  expiresAt: number | null;
}

export interface MeetingRequestDialog extends RequestDialog {
  policyAcknowledged: boolean;
  destination: Coordinates | null;
  disclaimerSuppressed: boolean;
  /** Null until it was found, and for as long as the user hasn't agreed that the app may look. */
  userLocation: Coordinates | null;
}

export interface LocationRequestDialog extends RequestDialog {
  policyAcknowledged: boolean;
  permissionLevel: LocationPermissionLevel | null;
  /** The peer sees the user's live position already. */
  plainShareLive: boolean;
  /** The message that brought the request; its sender may want to know that it was seen. */
  imdn: { id: string; timestamp: Date; wantsDisplay: boolean } | null;
}

/** "fixed" ends after some time, "untilIReturn" when the user is back where they set off. The others are for meetings. */
export type ShareKind = 'fixed' | 'untilIReturn' | 'meetingRequest' | 'meetingAccept';

/** One place that the user shares now, from any of their devices. */
export interface ActiveShareRow {
  uri: string;
  sessionId: string;
  type: 'share' | 'meet';
  /** Milliseconds since 1970; null when this phone doesn't know. */
  expiresAt: number | null;
  /** Whether this phone runs it. */
  owned: boolean;
  paused: boolean;
  /** Null for what another device runs, and for what is only about to start. */
  kind: ShareKind | null;
  isSimulated: boolean;
}

/** The user runs it from another device. */
export interface RemoteShareMirror {
  originMid: string;
  role: 'requester' | 'accepter' | 'plain';
  peerUri: string;
  /** Without another position, it counts as over then. In milliseconds since 1970. */
  lastsUntil: number;
  deviceId: string | null;
}

export interface LiveTypes {
  meet: boolean;
  share: boolean;
}

/** With whom the user is about to share, and where they are. */
export interface ShareDialog {
  show: boolean;
  uri: string | null;
  /** What runs with that contact already. */
  liveTypes: LiveTypes;
  /** Null until the user has agreed to be located. */
  permissionLevel: LocationPermissionLevel | null;
  userLocation: (Coordinates & { accuracy?: number; acquiredAt: number }) | null;
  /** Where to meet. While there is one, or a link to one, the dialog asks for a meeting. */
  destination: Coordinates | null;
  destinationUrl: string | null;
  destinationStatus: 'resolving' | 'resolved' | 'failed' | null;
  disclaimerSuppressed: boolean;
}

/** All of it is the account's. */
export interface LocationState {
  /** Peer → when the share ends, in milliseconds since 1970. */
  activeLocationShares: Record<string, number>;
  incomingLocationShareUris: Record<string, true>;
  /** Bubble id → its location records, oldest first. Of the open chat. */
  locationData: Record<string, LocationPayload[]>;
  activeRemoteSharesByUri: Record<string, RemoteShareMirror>;
  /** Bubble id → where the user really is while the bubble shows another place. */
  localOwnerCoordsByMid: Record<string, Coordinates & { radiusMeters: number | null }>;
  /** Another list whenever a share starts, pauses, goes on or ends, on any of the user's devices. */
  shareRows: readonly ActiveShareRow[];
  shareDialog: ShareDialog;
  meetingRequestModal: MeetingRequestDialog;
  locationRequestModal: LocationRequestDialog;
  /** The user is asked whether the app may know where they are. */
  locationDisclosurePending: { onContinue(): void; onCancel(): void } | null;
}

const closed: RequestDialog = { show: false, fromUri: null, requestId: null, expiresAt: null };

export const closedMeetingRequest: MeetingRequestDialog = {
  ...closed,
  policyAcknowledged: false,
  destination: null,
  disclaimerSuppressed: false,
  userLocation: null,
};

export const closedLocationRequest: LocationRequestDialog = {
  ...closed,
  policyAcknowledged: false,
  permissionLevel: null,
  plainShareLive: false,
  imdn: null,
};

export const closedShareDialog: ShareDialog = {
  show: false,
  uri: null,
  liveTypes: { meet: false, share: false },
  permissionLevel: null,
  userLocation: null,
  destination: null,
  destinationUrl: null,
  destinationStatus: null,
  disclaimerSuppressed: false,
};

export const locationStateOfAccount = (): LocationState => ({
  activeLocationShares: {},
  incomingLocationShareUris: {},
  locationData: {},
  activeRemoteSharesByUri: {},
  localOwnerCoordsByMid: {},
  shareRows: [],
  shareDialog: closedShareDialog,
  meetingRequestModal: closedMeetingRequest,
  locationRequestModal: closedLocationRequest,
  locationDisclosurePending: null,
});
