export interface RequestDialog {
  show: boolean;
  fromUri: string | null;
  requestId: string | null;
  expiresAt: number | null;
}

export interface LocationState {
  activeLocationShares: Record<string, unknown>;
  incomingLocationShareUris: Record<string, unknown>;
  /** Bubble id → its location records, oldest first. */
  locationData: Record<string, unknown>;
  activeRemoteSharesByUri: Record<string, unknown>;
  localOwnerCoordsByMid: Record<string, unknown>;
  meetingRequestModal: RequestDialog;
  locationRequestModal: RequestDialog & { permissionLevel: string | null; plainShareLive: boolean };
}

const closed: RequestDialog = { show: false, fromUri: null, requestId: null, expiresAt: null };

export const firstLocationState = (): LocationState => ({
  activeLocationShares: {},
  incomingLocationShareUris: {},
  locationData: {},
  activeRemoteSharesByUri: {},
  localOwnerCoordsByMid: {},
  meetingRequestModal: closed,
  locationRequestModal: { ...closed, permissionLevel: null, plainShareLive: false },
});
