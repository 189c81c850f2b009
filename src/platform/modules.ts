import type { PermissionAnswer } from './permissions';
import type { PushPayload } from './push';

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
  AndroidSettings: AndroidSettings | null;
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
  /** The notice whose tap has started the app, or brought it back. Told once. */
  getInitialNotification(): Promise<{ data: PushPayload } | null>;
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
  getNotificationSettings(): Promise<{ timeSensitive: 'enabled' | 'disabled'; permission: PermissionAnswer }>;
  openNotificationSettings(): void;
  /** The cards of the phone book that have the address; "denied" when the app may not look. */
  hasSystemContactForUri(
    address: string,
  ): Promise<{ status: 'found' | 'missing' | 'denied'; matches: Omit<SystemContact, 'lookupUri'>[] }>;
}

export interface SystemContact {
  id: string;
  lookupUri: string;
  name: string;
  starred: boolean;
}

/** What the phone's do-not-disturb mode does with somebody. */
export interface DndBypassStatus {
  /** False before Android 11, which has no conversations. */
  supported: boolean;
  channelBypassDnd: boolean;
  conversationSenders: 'none' | 'anyone' | 'priority';
  conversationChannelExists: boolean;
  priorityConversation: boolean;
  callSenders: 'none' | 'anyone' | 'contacts' | 'starred';
  contactsPermission: boolean;
  contactFound: boolean;
  contactStarred: boolean;
  policyAccess: boolean;
}

/** Android. What is opened is a page of the phone's settings or of its phone book; it completes when that shows. */
export interface AndroidSettings {
  isOsDndOn(): Promise<boolean>;
  /** Whether the app may change whom do-not-disturb lets through. */
  hasDndAccess(): Promise<boolean>;
  isIgnoringBatteryOptimizations(): Promise<boolean>;
  getDndBypassStatus(address: string): Promise<DndBypassStatus>;
  applyContactDndBypass(
    address: string,
    name: string,
    bypass: boolean,
  ): Promise<{ starred: boolean; priority: boolean }>;
  openDndAccessSettings(): Promise<void>;
  openDndPeopleSettings(): Promise<void>;
  openConversationSettings(address: string): Promise<void>;
  openContactCard(address: string): Promise<void>;
  openContacts(): Promise<void>;

  getSystemContacts(address: string): Promise<SystemContact[]>;
  getSystemContactsByName(name: string): Promise<SystemContact[]>;
  openContactCardByUri(lookupUri: string): Promise<void>;
  /** Without a card, to a new one. */
  addEmailToContactCard(lookupUri: string | null, address: string, name: string): Promise<void>;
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

/** "IncomingCallPrep": a push has announced a call, or an invitation. */
export interface IncomingCallPrep {
  callUUID: string;
  fromUri: string;
  event: 'incoming_session' | 'incoming_conference_request';
}

/** "IncomingCallAction": what the user has pressed on the card that rings. */
export interface IncomingCallAction extends IncomingCallPrep {
  action: 'ACTION_ACCEPT' | 'ACTION_ACCEPT_AUDIO' | 'ACTION_ACCEPT_VIDEO' | 'REJECT' | 'ACTION_REJECT_CALL';
  toUri: string;
  displayName: string;
  fromDisplayName: string;
  phoneLocked: boolean;
  /** Nobody has pressed anything: the caller's calls are answered by themselves. */
  autoAnswered: boolean;
}

/** Android. */
export interface CallEventModule {
  /** From here on both events come to the app. */
  markRNready(): void;
  /** The press that has started the app. Told once. */
  getLastCallEvent(): Promise<IncomingCallAction | null>;
}

/** Android: "notificationTapped", only while the app runs. */
export interface TappedMessage {
  fromUri: string;
  id: string;
  content: string;
  contentType: string;
  fromDisplayName: string;
  /** For whom of the people who use this phone. */
  account: string;
}

/** iOS: "NuvraPushTapped", only while the app runs. */
export interface TappedPush {
  fromUri: string;
  messageId: string;
  content: string;
  contentType: string;
  account: string;
}
