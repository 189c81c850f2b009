export type Permission =
  | 'camera'
  | 'microphone'
  | 'contacts'
  | 'notifications'
  | 'location'
  | 'location-always'
  | 'bluetooth'
  | 'phone-numbers'
  | 'storage'
  /** Android: the ringing card of a call lies over whatever the phone shows. */
  | 'display-over-apps';

/** "denied" may be asked again, "blocked" only changes in the phone's settings. */
export type PermissionAnswer = 'granted' | 'limited' | 'denied' | 'blocked' | 'unavailable';

export interface Rationale {
  title: string;
  message: string;
  buttonPositive?: string;
  buttonNegative?: string;
  buttonNeutral?: string;
}

export interface Permissions {
  /** Never asks the user. */
  check(permission: Permission): Promise<PermissionAnswer>;
  request(permission: Permission, rationale?: Rationale): Promise<PermissionAnswer>;
  /** The app's page in the phone's settings. */
  openSettings(): Promise<void>;
}
