import { USER_AGENT } from '../foundation/deviceTexts';
import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import type { OutgoingJournalEntry } from '../sync/fields';
import type { App } from './App';
import type { Nuvra } from './Nuvra';
import { operations } from './operations';

const HEARTBEAT_MS = 5000;
const BEATS_BETWEEN_LOG_TRIMS = 40;
const LOCATION_WATCH_MS = 30_000;
const PURGE_AFTER_MS = 8000;

/** Of earlier versions. */
const abandonedKeys = [
  'devices',
  'myParticipants',
  'last_signup',
  'signup',
  'account',
  'devMode',
  'autoAnswerMode',
  'proximityEnabled',
  'askedDndPermission',
  'firstSync',
  'activeLocationShares.v1',
  'meetingRequests.handled',
  'meetingRequests.mine',
  'meetingRequests.acceptancesHandled',
  'meetingRequests.accepted',
  'meetingRequests.metPeers',
  'lastDialedUri',
];

/**
 * From the first drawing until the app is ready. The order matters: who comes later finds the database, the configuration
 * and the account. Somebody may sign out meanwhile: what follows is the next root's.
 */
export async function startUp(app: App): Promise<void> {
  const first = app.nuvra;
  timestampedLog('[app] init app with id', first.buildId);
  timestampedLog('[app] USER_AGENT', USER_AGENT);
  if (phone.device.os === 'android') void first.checkInstaller();
  void phone.keyValue.removeMany(abandonedKeys);
  void restoreJournalEntries(first);
  first.onInsetsChange(phone.window.insets());
  first._initAvatarStore();
  first._listenFromTheStart();
  app.owned.after(PURGE_AFTER_MS, () => void first._purgeStaleRecordingTempFiles());
  await first.initSQL();
  if (!app.owned.lasts) return first.closeSQL();
  timestampedLog('[app] did mount');
  first._loaded = true;
  first._checkSealing();
  watchSharedPlaces(app);
  await first._finishDeletion();
  await applyStoredConfiguration(first);
  if (!app.owned.lasts) return;
  void first.lookupNuvraServer(first.state.nuvraDomain);
  first._accountsRead = first.loadAccounts();
  void first._openLaunchedChat();
  first._listenForTaps();
  await openLaunchNotification(app);
  void app.nuvra.getLastCallEvent();
  void app.nuvra._readFontScale();
  app.nuvra._listenToScreen();
  app.owned.every(HEARTBEAT_MS, () => app.nuvra.heartbeat());
  await enableCallScreen();
  if (!app.owned.lasts) return;
  app.nuvra._detectOrientation(phone.window.size());
  void app.nuvra.listenForPushNotifications();
  void app.nuvra.getAudioState();
  app.nuvra.startWatchingNetwork();
  app.nuvra._listenToProximity();
}

/** The beat that goes on from there. */
export const startup = operations({
  heartbeat(): void {
    if (this.unmounted) return;
    this.heartbeats += 1;
    if (this.heartbeats % BEATS_BETWEEN_LOG_TRIMS === 0) void this.trimLogs();
  },

  async checkInstaller(): Promise<'playstore' | 'other' | 'sideloaded'> {
    const shop = await phone.device.installerPackage();
    console.log('Installer package:', shop);
    if (shop === null) return 'sideloaded';
    return shop === 'com.android.vending' ? 'playstore' : 'other';
  },
});

/** Entries queued since the start come on top of the stored ones. */
async function restoreJournalEntries(root: Nuvra): Promise<void> {
  try {
    const stored = await jsonStore.get<Record<string, OutgoingJournalEntry>>('outgoingJournalEntries');
    if (!stored) return;
    const queued = root.outgoingJournalEntries;
    root.outgoingJournalEntries = { ...stored, ...queued };
    if (Object.keys(queued).length > 0) await jsonStore.set('outgoingJournalEntries', root.outgoingJournalEntries);
  } catch (error) {
    console.warn('[journal] the stored entries are unreadable:', error);
  }
}

async function applyStoredConfiguration(root: Nuvra): Promise<void> {
  try {
    const stored = await phone.keyValue.get('configuration');
    if (stored) root.initConfiguration(stored, 'storage');
    else console.log('No stored configuration found');
  } catch (error) {
    console.warn('[config] the stored configuration is unreadable:', error);
  }
}

/** iOS hands over the notification that opened the app only when asked. */
async function openLaunchNotification(app: App): Promise<void> {
  try {
    const notification = await phone.modules.APNSTokenModule?.getInitialNotification();
    if (!notification) return;
    await app.nuvra._accountsRead; // it may be for somebody who has used this phone before
    app.nuvra.onRemoteNotification(notification);
    app.nuvra._routeTappedNotification(notification, 'cold-start');
  } catch (error) {
    console.warn('[app] the launch notification is lost:', error);
  }
}

async function enableCallScreen(): Promise<void> {
  try {
    await phone.callScreen.enableConnectionService();
  } catch (error) {
    timestampedLog('[call] the connection service is not available:', error);
  }
}

/** Others who went silent share their place no longer, and the user's own shares keep their connection. */
function watchSharedPlaces(app: App): void {
  app.owned.every(LOCATION_WATCH_MS, () => app.nuvra._mirrorInactivitySweep());
  void app.nuvra._refreshBattOptExempt();
  app.owned.every(LOCATION_WATCH_MS, () => void app.nuvra._liveShareWatchdogTick());
}
