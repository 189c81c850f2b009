import type { Coordinates } from '../foundation/mapLinks';

/** Where somebody was, and when. */
export interface LocationFix extends Coordinates {
  /** In metres; null when the phone didn't say. */
  accuracy?: number | null;
  timestamp?: number | string;
}

/** What messages about places are called on their way. The first six carry a position, the others only tell something. */
export type LocationAction =
  | 'location_start'
  | 'location_update'
  | 'location_once'
  | 'meeting_request'
  | 'meeting_start'
  | 'meeting_update'
  | 'location_stop'
  | 'meeting_end'
  | 'meeting_accept'
  | 'meeting_reject'
  | 'location_request';

export type LocationPermissionLevel =
  'always' | 'whenInUse' | 'foregroundOnly' | 'blocked' | 'unavailable' | 'undetermined';

export type MeetOutcome = 'succeeded' | 'expired' | 'cancelled' | 'ended';

/** One message about a place, as the app itself knows it. Positions, whatever they are for, have the action "location". */
export interface LocationPayload {
  action: 'location' | LocationAction;
  /** For a position the session that it belongs to: one id for a share or a meeting, from its beginning to its end. */
  messageId?: string;
  sessionId?: string;
  isUpdate?: boolean;
  value?: LocationFix;
  /** ISO time, or milliseconds since 1970. */
  expires?: string | number;
  timestamp?: Date | string | number;
  /** The other side. */
  uri?: string;
  /** Who was there. */
  author?: string;
  meeting_request?: true;
  role?: 'inviter' | 'invited';
  /** Stands for a place that isn't shown; the true one may be up to so many metres away from where the user set off. */
  privacyDeferred?: true;
  privacyDeferredRadiusMeters?: number;
  /** The place was made up. */
  dummy?: true;
  /** Where to meet. */
  destination?: Coordinates;
  one_shot?: true;
  perm?: string;
  /** The request that this answers. */
  requestId?: string;
  reason?: string;
  meeting_session_id?: string;
  deviceId?: string;

  /** Of a meeting: where the other side is, and how far that is; null when only one side is known. */
  peerCoords?: LocationFix;
  distanceMeters?: number | null;

  ended?: true;
  endedReason?: string;
  /** Milliseconds since 1970. */
  endedAt?: number;
  meetOutcome?: MeetOutcome;
}
