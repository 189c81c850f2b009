/** The account's settings as they are in force; each setter stores one of them at once. */
export interface PreferencesProps {
  themeMode: string;
  setThemeMode(mode: string): void;
  /** Of received messages at night. */
  bubbleColor: string;
  setBubbleColor(id: string): void;
  proximity: boolean;
  /** Absent until calls use the sensor. */
  toggleProximity?(): void;
  chatSounds: boolean;
  toggleChatSounds(): void;
  autoDownloadOnWifi: boolean;
  setAutoDownloadOnWifi(on: boolean): void;
  autoDownloadOnMobile: boolean;
  setAutoDownloadOnMobile(on: boolean): void;
  preferredVideoCodec: string;
  setPreferredVideoCodec(codec: string): void;
  videoProfile: string;
  setVideoProfile(id: string): void;
  preferredAudioCodec: string;
  setPreferredAudioCodec(codec: string): void;
  dtmfMode: string;
  setDtmfMode(mode: string): void;
  /** What stands for the leading 0 of a national number. */
  telReplaceLeadingZero: string;
  setTelReplaceLeadingZero(code: string): void;
  enableAudioRecording: boolean;
  setEnableAudioRecording(on: boolean): void;
  /** Bytes. */
  maxEncryptFileSize: number;
  setMaxEncryptFileSize(bytes: number): void;
  encryptionMode: string;
  setEncryptionMode(mode: string): void;
  locationTickIntervalSec: number;
  setLocationTickIntervalSec(seconds: number): void;
  locationProximityMeters: number;
  setLocationProximityMeters(meters: number): void;
  /** 0: none. */
  locationPrivacyRadiusMeters: number;
  setLocationPrivacyRadiusMeters(meters: number): void;
  locationSimulatorEnabled: boolean;
  /** The user takes back that their place may be shared. */
  locationPolicyDeclined(): void;
  setLocationSimulatorEnabled(on: boolean): void;
  devMode: boolean;
  toggleDevMode(): void;
}
