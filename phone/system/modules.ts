import type {
  APNSTokenModule,
  NativeModules,
  NuvraBridge,
  SharedDataModule,
  UnreadModule,
} from '../../src/platform/modules';
import type { PermissionAnswer, Permissions } from '../../src/platform/permissions';
import type { Run } from '../Run';
import type { Screen } from '../Screen';
import type { AppExits } from './AppExits';
import type { AppPlace } from './AppPlace';
import type { CallSound } from './CallSound';
import type { NativeLog } from './NativeLog';
import { showNotification } from './notifications';
import { pushToken } from './push';
import type { Whereabouts } from './Whereabouts';
import type { SharingDesk } from './SharingDesk';

/** What the app tells the phone about chats, calls and names is for pushes, which this phone does not show yet. */
const notUsedYet = (): void => undefined;

function allowedOrThrown(answer: PermissionAnswer): true {
  if (answer !== 'granted') throw new Error('Display over other apps is not allowed');
  return true;
}

const nuvraBridge = (screen: Screen, place: AppPlace, permissions: Permissions): NuvraBridge => ({
  setActiveChat: notUsedYet,
  setActiveCall: notUsedYet,
  setInConference: notUsedYet,
  setAppActive: notUsedYet,
  showSuppressedCallNotification: notUsedYet,
  setImmersive: (isImmersive) => screen.change({ isImmersive }),
  minimizeApp: () => place.moveTo('background'),
  bringAppToForeground: () => place.moveTo('front'),
  refreshSystemInsets: () => undefined, // they are always up to date here
  checkForDisplayOverOtherAppsPermission: async () => allowedOrThrown(await permissions.check('display-over-apps')),
  askForDisplayOverOtherAppsPermission: async () => allowedOrThrown(await permissions.request('display-over-apps')),
  getSystemFontWeightAdjustment: () => 0,
  consumeLaunchMessageUri: () => null,
  consumeVoiceCommandTs: () => place.takeVoiceCommand(),
});

const sharedDataModule = (sharing: SharingDesk): SharedDataModule => ({
  setActiveChat: notUsedYet,
  setActiveCall: notUsedYet,
  setInConference: notUsedYet,
  appGroupContainerPath: () => sharing.groupFolder(),
  purgeAppGroupContainer: () => sharing.emptyGroupFolder(),
});

const apnsTokenModule = (screen: Screen, permissions: Permissions, token: string, run: Run): APNSTokenModule => ({
  requestNotificationPermission: async () => (await permissions.request('notifications')) === 'granted',
  emitCachedAPNSToken: () => run.emit('apnsToken', token),
  getInitialNotification: async () => null,
  postLocalNotification: (id, title, body, _sound, { data }) => showNotification(screen, { id, title, body, data }),
  setContactDisplayName: notUsedYet,
  syncContactDisplayNames: notUsedYet,
  setContactBypassDnd: notUsedYet,
  syncContactBypassDnd: notUsedYet,
  setAppDnd: notUsedYet,
  getNotificationSettings: async () => ({
    timeSensitive: 'enabled',
    permission: await permissions.check('notifications'),
  }),
  openNotificationSettings: () => void permissions.openSettings(),
  hasSystemContactForUri: async () => ({ status: 'denied', matches: 0 }),
});

/** What the modules reach of the phone. */
interface PhoneParts {
  screen: Screen;
  place: AppPlace;
  sharing: SharingDesk;
  permissions: Permissions;
  unread: UnreadModule;
  thumbnails: NativeModules['ThumbnailServiceModule'];
  whereabouts: Whereabouts;
  deviceId: string;
  sound: CallSound;
  exits: AppExits;
  log: NativeLog;
}

/** Each system has its own; what this phone can't do yet is null. */
export function modulesFor(parts: PhoneParts, run: Run): NativeModules {
  const { screen, place, sharing, permissions, unread, thumbnails, whereabouts, deviceId, sound, exits, log } = parts;
  const isAndroid = screen.view.os === 'android';
  return {
    NuvraBridge: isAndroid ? nuvraBridge(screen, place, permissions) : null,
    UnreadModule: isAndroid ? unread : null,
    AndroidSettings: null,
    CallEventModule: isAndroid ? { markRNready: notUsedYet, getLastCallEvent: async () => null } : null,
    LocationForegroundServiceModule: isAndroid ? whereabouts.service(run) : null,
    ThumbnailServiceModule: thumbnails,
    SharedDataModule: isAndroid ? null : sharedDataModule(sharing),
    APNSTokenModule: isAndroid ? null : apnsTokenModule(screen, permissions, pushToken('apns', deviceId), run),
    IdleTimerModule: isAndroid ? null : { setIdleTimerDisabled: notUsedYet },
    AudioRouteModule: sound.routes(),
    CallForegroundServiceModule: isAndroid ? { startService: notUsedYet, stopService: notUsedYet } : null,
    PointerOverlay: null,
    NativeLogger: log.module(run),
    AppExitInfo: isAndroid ? exits.module : null,
  };
}
