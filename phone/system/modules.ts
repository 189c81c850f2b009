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
import type { DoNotDisturb } from './DoNotDisturb';
import type { KnownPeople } from './KnownPeople';
import type { NativeLog } from './NativeLog';
import type { Notices } from './Notices';
import { asSystemContact, type PhoneBookCards } from './PhoneBookCards';
import type { Pushes } from './Pushes';
import type { PushLine } from './PushLine';
import type { SharedCopies } from './SharedCopies';
import type { CallEvents } from './CallEvents';
import type { Whereabouts } from './Whereabouts';
import type { SharingDesk } from './SharingDesk';

/** This phone has no use for it. */
const notNeeded = (): void => undefined;

function allowedOrThrown(answer: PermissionAnswer): true {
  if (answer !== 'granted') throw new Error('Display over other apps is not allowed');
  return true;
}

const nuvraBridge = ({ notices, people, permissions, place, pushes, screen }: PhoneParts): NuvraBridge => ({
  setActiveChat: (address) => pushes.chatShows(address),
  setActiveCall: notNeeded,
  setInConference: notNeeded,
  setAppActive: (isActive) => void (pushes.isAppActive = isActive),
  showSuppressedCallNotification: (caller, _flag, reason) =>
    void people.nameOf(caller).then((name) => notices.showSuppressedCall(caller, name, reason)),
  setImmersive: (isImmersive) => screen.change({ isImmersive }),
  minimizeApp: () => place.moveTo('background'),
  bringAppToForeground: () => place.moveTo('front'),
  refreshSystemInsets: () => undefined, // they are always up to date here
  checkForDisplayOverOtherAppsPermission: async () => allowedOrThrown(await permissions.check('display-over-apps')),
  askForDisplayOverOtherAppsPermission: async () => allowedOrThrown(await permissions.request('display-over-apps')),
  getSystemFontWeightAdjustment: () => 0,
  consumeLaunchMessageUri: () => notices.takeLaunchUri(),
  consumeVoiceCommandTs: () => place.takeVoiceCommand(),
});

const sharedDataModule = ({ pushes, sharing }: PhoneParts): SharedDataModule => ({
  setActiveChat: (address) => pushes.chatShows(address),
  setActiveCall: notNeeded,
  setInConference: notNeeded,
  appGroupContainerPath: () => sharing.groupFolder(),
  purgeAppGroupContainer: () => sharing.emptyGroupFolder(),
});

const apnsTokenModule = (parts: PhoneParts, run: Run): APNSTokenModule => {
  const { cards, copies, notices, permissions, pushLine } = parts;
  return {
    ...copies.module(),
    requestNotificationPermission: async () => (await permissions.request('notifications')) === 'granted',
    emitCachedAPNSToken: () => void pushLine.tokens().then(({ messages }) => run.emit('apnsToken', messages)),
    getInitialNotification: async () => {
      const data = notices.takeLaunchPush();
      return data && { data };
    },
    postLocalNotification: (id, title, body, _sound, { data }) => void notices.show({ id, title, body, data }),
    getNotificationSettings: async () => ({
      timeSensitive: 'enabled',
      permission: await permissions.check('notifications'),
    }),
    openNotificationSettings: () => void permissions.openSettings(),
    hasSystemContactForUri: async (address) => {
      if ((await permissions.check('contacts')) !== 'granted') return { status: 'denied', matches: [] };
      const matches = cards.find(address).map(asSystemContact);
      return { status: matches.length > 0 ? 'found' : 'missing', matches };
    },
  };
};

/** What the modules reach of the phone. */
interface PhoneParts {
  screen: Screen;
  place: AppPlace;
  sharing: SharingDesk;
  permissions: Permissions;
  unread: UnreadModule;
  thumbnails: NativeModules['ThumbnailServiceModule'];
  callEvents: CallEvents;
  cards: PhoneBookCards;
  copies: SharedCopies;
  doNotDisturb: DoNotDisturb;
  notices: Notices;
  people: KnownPeople;
  pushes: Pushes;
  pushLine: PushLine;
  whereabouts: Whereabouts;
  sound: CallSound;
  exits: AppExits;
  log: NativeLog;
}

/** Each system has its own, and null in place of the other's. */
export function modulesFor(parts: PhoneParts, run: Run): NativeModules {
  const { callEvents, doNotDisturb, exits, log, permissions, screen, sound, thumbnails, unread, whereabouts } = parts;
  const isAndroid = screen.view.os === 'android';
  return {
    NuvraBridge: isAndroid ? nuvraBridge(parts) : null,
    UnreadModule: isAndroid ? unread : null,
    AndroidSettings: isAndroid ? doNotDisturb.module(permissions) : null,
    CallEventModule: isAndroid ? callEvents.module(run) : null,
    LocationForegroundServiceModule: isAndroid ? whereabouts.service(run) : null,
    ThumbnailServiceModule: thumbnails,
    SharedDataModule: isAndroid ? null : sharedDataModule(parts),
    APNSTokenModule: isAndroid ? null : apnsTokenModule(parts, run),
    IdleTimerModule: isAndroid
      ? null
      : { setIdleTimerDisabled: (isOff) => sound.keepScreenOn('waiting for calls', isOff) },
    AudioRouteModule: sound.routes(),
    CallForegroundServiceModule: isAndroid ? { startService: notNeeded, stopService: notNeeded } : null,
    PointerOverlay: isAndroid ? { showPointer: (x, y) => screen.change({ pointer: { x, y } }) } : null,
    NativeLogger: log.module(run),
    AppExitInfo: isAndroid ? exits.module : null,
  };
}
