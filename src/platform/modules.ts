/**
 * The app's own native modules. What this phone lacks is null, and callers skip it. A module is there as a whole or not
 * at all.
 */
export interface NativeModules {
  NuvraBridge: NuvraBridge | null;
  SharedDataModule: SharedDataModule | null;
  APNSTokenModule: APNSTokenModule | null;
  UnreadModule: UnreadModule | null;
  AudioRouteModule: AudioRouteModule | null;
  /** Android: keeps the app alive during a call. */
  CallForegroundServiceModule: { startService(): void; stopService(): void } | null;
  /** Draws over the shared screen, at fractions of its width and height. */
  PointerOverlay: { showPointer(x: number, y: number): void } | null;
  CallEventModule: CallEventModule | null;
  LocationForegroundServiceModule: LocationForegroundServiceModule | null;
  IdleTimerModule: { setIdleTimerDisabled(disabled: boolean): void } | null;
  ThumbnailServiceModule: {
    extract(url: string, timeMs: number, maxWidth: number, maxHeight: number, format: string): Promise<string>;
  } | null;
  NativeLogger: { getPersistedLogs(): Promise<string>; acknowledgePersistedLogs(): Promise<void> } | null;
  AppExitInfo: { getRecentExits(since: number, limit: number): Promise<Record<string, unknown>[]> } | null;
}

/** Android. */
export interface NuvraBridge {
  setActiveChat(address: string | null): void;
  setActiveCall(address: string | null): void;
  setInConference(flag: boolean): void;
  setAppActive(flag: boolean): void;
  setImmersive(flag: boolean): void;
  minimizeApp(): void;
  bringAppToForeground(): void;
  refreshSystemInsets(): void;
  showSuppressedCallNotification(caller: string, flag: boolean, reason: string): void;
  checkForDisplayOverOtherAppsPermission(): Promise<boolean>;
  askForDisplayOverOtherAppsPermission(): Promise<boolean>;
  getSystemFontWeightAdjustment(): number;
  consumeLaunchMessageUri(): string | null;
  /** Milliseconds since 1970; 0 when there was none. */
  consumeVoiceCommandTs(): number;
}

/** iOS. */
export interface SharedDataModule {
  setActiveChat(address: string | null): void;
  setActiveCall(address: string | null): void;
  setInConference(flag: boolean): void;
  appGroupContainerPath(): Promise<string>;
  purgeAppGroupContainer(): Promise<void>;
}

/** iOS. */
export interface APNSTokenModule {
  requestNotificationPermission(): Promise<boolean>;
  emitCachedAPNSToken(): void;
  getInitialNotification(): Promise<{ data: Record<string, string> } | null>;
  postLocalNotification(
    id: string,
    title: string,
    body: string,
    sound: string,
    options: { data: Record<string, string> },
  ): void;
  setContactDisplayName(address: string, name: string): void;
  syncContactDisplayNames(names: Record<string, string>): void;
  setContactBypassDnd(address: string, flag: boolean): void;
  syncContactBypassDnd(addresses: string[]): void;
  setAppDnd(flag: boolean): void;
  getNotificationSettings(): Promise<Record<string, unknown>>;
  openNotificationSettings(): void;
}

/** Android. */
export interface UnreadModule {
  setUnreadForContact(address: string, count: number): void;
  resetUnreadForContact(address: string): void;
  getAllUnread(): Promise<Record<string, number>>;
  getAllMissedCalls(): Promise<Record<string, number>>;
}

export interface AudioDevice {
  id: string;
  name: string;
  /** "BUILTIN_EARPIECE", "BUILTIN_SPEAKER", "WIRED_HEADSET", "BLUETOOTH_SCO", "USB_HEADSET"; to record also "BUILTIN_MIC". */
  type: string;
}

export interface CommunicationsDevices {
  selected: AudioDevice | null;
  inputs: AudioDevice[];
  outputs: AudioDevice[];
  mode: string;
  folded: boolean;
}

export interface AudioRouteModule {
  /** Reports the present devices as the event "CommunicationsDevicesChanged"; so does each change. */
  getEvent(): void;
  start(device?: AudioDevice | null): void;
  stop(): void;
  setActiveDevice(device: AudioDevice): void;
  getAudioModeName(): Promise<string>;

  /** iOS. */
  reactivate?(): void;
  prepareForRecording?(): Promise<void>;
  restoreAfterRecording?(): Promise<void>;

  /** Android. Without a call, the UUID is empty. */
  setActiveDeviceForCall?(callUUID: string, device: AudioDevice): void;
  cleanupTelecomConnection?(callUUID: string): void;
  getRecordingInputDevices?(): Promise<AudioDevice[]>;
  setRecordingInputDevice?(device: {
    type: string;
    id: string;
  }): Promise<{ type: string; name: string; engaged: boolean }>;
  restoreAfterBluetoothInputRecording?(): Promise<void>;
}

/** Android: while it runs, the phone shows that the app follows its position, and lets it live. */
export interface LocationForegroundServiceModule {
  startService(): void;
  stopService(): void;
}

/** Android. */
export interface CallEventModule {
  markRNready(): void;
  getLastCallEvent(): Promise<Record<string, unknown> | null>;
}
