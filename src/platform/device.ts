export type Os = 'android' | 'ios';

/** What the phone is. Everything here stays the same for as long as the app runs. */
export interface Device {
  readonly os: Os;
  /** "14" or "17.2", as the user reads it in the phone's settings. */
  readonly osVersion: string;
  /** Android's API level; 0 on iOS. */
  readonly apiLevel: number;
  /** Drawn once when the phone is new, and kept even when the app's data is wiped. */
  readonly deviceId: string;
  readonly brand: string;
  readonly model: string;
  readonly isTablet: boolean;
  readonly appVersion: string;
  readonly buildNumber: string;
  readonly bundleId: string;
  deviceName(): Promise<string>;
  fontScale(): Promise<number>;
  ipAddress(): Promise<string>;
  /** The shop's package that installed the app, or null when it was installed by hand. */
  installerPackage(): Promise<string | null>;
}
