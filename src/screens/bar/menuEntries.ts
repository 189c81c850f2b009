import type { IconName } from '../../core/ui/icons';
import type { MenuAction } from './menuActions';

export type Submenu = 'keyMenuVisible' | 'storageMenuVisible' | 'settingsMenuVisible';

export interface MenuItem {
  label: string;
  action: MenuAction | Submenu;
  icon: IconName;
}
export type MenuEntry = MenuItem | 'divider';

/** What decides about the entries of every menu. */
export interface MenuFacts {
  isFolded: boolean;
  isInCall: boolean;
  /** Messages can be sent at this moment. */
  isConnected: boolean;
  /** The open contact's, or the user's own. */
  hasPublicKey: boolean;
}

export interface MainMenuFacts extends MenuFacts {
  isSyncing: boolean;
  autoAnswers: boolean;
  /** Only an iPhone needs a mode for it. */
  mayAutoAnswer: boolean;
}

export interface ContactMenuFacts extends MenuFacts {
  isConference: boolean;
  /** Not only called so, but a room by its address. */
  isRoom: boolean;
  isAnonymous: boolean;
  isBlocked: boolean;
  isFavorite: boolean;
  isTest: boolean;
  isMyself: boolean;
  hasMessages: boolean;
  hasFiles: boolean;
  hasPausedTransfers: boolean;
  isAutoDialed: boolean;
  isDeveloper: boolean;
  rejectsAnonymous: boolean;
  /** The home screen offers them already. */
  hasCallButtons: boolean;
  hasLocationButton: boolean;
  location: LocationFacts;
}

/** How things stand between the user and the contact. */
export interface LocationFacts {
  /** A share runs, on any of the user's devices. */
  isLive: boolean;
  /** What this phone runs: only that can be paused here. */
  ownShare: { isPaused: boolean; canBeSimulated: boolean } | null;
  hasSessions: boolean;
  /** Both have written. */
  isTwoWay: boolean;
  isSimulating: boolean;
}

type Row = [shown: boolean, label: string, action: MenuAction | Submenu, icon: IconName] | [shown: boolean, 'divider'];

export function mainMenu(facts: MainMenuFacts): MenuEntry[] {
  const { autoAnswers, isFolded, isInCall, isSyncing, mayAutoAnswer } = facts;
  return entries([
    [!isFolded, 'Add contact...', 'addContact', 'account-plus'],
    [!isInCall, 'Join conference...', 'conference', 'account-group'],
    [!isInCall && !isFolded, 'Call me, maybe?', 'callMeMaybe', 'share'],
    [!isInCall, 'divider'],
    [
      mayAutoAnswer && !isSyncing && !isInCall,
      autoAnswers ? 'Turn Off Auto-answer' : 'Auto-answer Mode',
      'toggleAutoAnswerMode',
      'wrench',
    ],
    [!isFolded, 'Private key...', 'keyMenuVisible', 'key'],
    [!isFolded, 'Storage...', 'storageMenuVisible', 'folder'],
    [!isFolded, 'Settings...', 'settingsMenuVisible', 'cog-outline'],
    [true, 'Logs…', 'logs', 'lifebuoy'],
    [true, 'About Tesmo', 'about', 'information'],
    [!isInCall && !isFolded, 'divider'],
    [!isInCall && !isFolded, 'Sign out', 'logOut', 'logout'],
  ]);
}

export const submenus: Record<Submenu, (facts: MainMenuFacts) => MenuEntry[]> = {
  keyMenuVisible: ({ hasPublicKey, isConnected, isInCall }) =>
    entries([
      [
        isConnected && !isInCall,
        hasPublicKey ? 'Export private key...' : 'Import private key...',
        'exportPrivateKey',
        'send',
      ],
      [isConnected && !isInCall, 'Backup private key...', 'backupPrivateKey', 'send'],
      [!isInCall, 'Restore private key...', 'restorePrivateKey', 'key'],
      [!isInCall, 'Generate private key...', 'generatePrivateKey', 'key'],
      [!isInCall, 'Wipe device...', 'deleteMessages', 'delete'],
      [hasPublicKey, 'Show public key', 'showPublicKey', 'key-variant'],
    ]),

  storageMenuVisible: ({ isInCall }) =>
    isInCall
      ? []
      : entries([
          [true, 'Free up space...', 'freeUpSpace', 'broom'],
          [true, 'divider'],
          [true, 'Export data...', 'exportData', 'export'],
          [true, 'Backup contacts...', 'backupContacts', 'content-save'],
          [true, 'Restore contacts...', 'importContacts', 'account-multiple-plus'],
          [true, 'divider'],
          [true, 'Backup messages...', 'backupMessages', 'message-lock'],
          [true, 'Restore messages...', 'restoreMessages', 'message-arrow-left'],
          [true, 'Refetch messages...', 'openRefetchMessages', 'cloud-download'],
        ]),

  settingsMenuVisible: ({ isInCall, isSyncing }) =>
    entries([
      [!isSyncing && !isInCall, 'My account...', 'displayName', 'rename-box'],
      [true, 'Preferences...', 'preferences', 'cog-outline'],
      [true, 'Permissions', 'appSettings', 'shield-alert'],
    ]),
};

export function contactMenu(facts: ContactMenuFacts): MenuEntry[] {
  const { hasFiles, hasMessages, hasPublicKey, isConnected, isFolded, isInCall, isMyself, rejectsAnonymous } = facts;
  const { isAnonymous, isBlocked, isConference, isFavorite, isTest } = facts;
  const isCallable = !isConference && !isInCall && !isAnonymous && !isBlocked;
  const isPerson = !isAnonymous && !isMyself && !isFolded;
  const canBeDeleted = !isInCall && !isFavorite && !isMyself && !isFolded;
  return entries([
    [
      !isAnonymous && !isFolded,
      isConference ? 'Configure...' : 'Edit contact...',
      facts.isRoom ? 'editConference' : 'editContact',
      'account',
    ],
    [!isAnonymous && !isConference && !isFolded, 'Do Not Disturb...', 'doNotDisturb', 'bell-off-outline'],
    [isCallable && !isFolded, 'divider'],
    [isCallable && !facts.hasCallButtons, 'Audio call', 'audio', 'phone'],
    [isCallable && !facts.hasCallButtons, 'Video call', 'video', 'video'],
    [
      facts.isDeveloper && isCallable,
      facts.isAutoDialed ? '✓ Auto-dialer (running)' : 'Auto-dialer',
      'toggleAutoDialer',
      'reload',
    ],
    [isCallable, 'Conference call', 'conferenceCallNow', 'account-group'],
    [isConference && !isBlocked && isConnected && !isInCall, 'Join conference...', 'conference', 'account-group'],
    [isConference && !isBlocked && !isInCall, 'Share link...', 'shareConferenceLinkModal', 'share-variant'],
    ...locationRows(facts),
    [!isFolded, 'divider'],
    [hasMessages && !isInCall && !isFolded, 'Delete messages...', 'deleteMessages', 'delete'],
    [hasFiles && !isInCall && !isFolded, 'Delete files...', 'deleteFileTransfers', 'delete'],
    [hasFiles && !isInCall && facts.hasPausedTransfers, 'Resume transfers', 'resumeTransfers', 'download'],
    [!isConference && hasPublicKey && !isFolded, 'divider'],
    [!isConference && hasPublicKey && !isFolded, 'Show public key', 'showPublicKey', 'key-variant'],
    [isPerson && !isConference && hasMessages && !isTest, 'Send my public key', 'sendPublicKey', 'key-change'],
    [
      isPerson && !isBlocked,
      isFavorite ? '✓ Favorite' : 'Favorite',
      'toggleFavorite',
      isFavorite ? 'flag-minus' : 'flag',
    ],
    [
      isPerson && !isConference && !isTest && !isFavorite && !isInCall,
      isBlocked ? 'Unblock' : 'Block',
      'toggleBlocked',
      'block-helper',
    ],
    [canBeDeleted, 'divider'],
    [canBeDeleted && !isAnonymous, isConference ? 'Remove conference' : 'Delete contact...', 'deleteContact', 'delete'],
    [
      isAnonymous && !isInCall && !isFolded,
      rejectsAnonymous ? 'Allow anonymous callers' : 'Block anonymous callers',
      'anonymous',
      'block-helper',
    ],
  ]);
}

function locationRows(facts: ContactMenuFacts): Row[] {
  const { hasLocationButton, hasPublicKey, isAnonymous, isBlocked, isConference, isConnected, isMyself, location } =
    facts;
  const { hasSessions, isLive, isSimulating, isTwoWay, ownShare } = location;
  const isReachable = !isBlocked && !isConference && !isAnonymous && isConnected;
  const canStart = hasPublicKey && (isTwoWay || (isMyself && !hasLocationButton));
  const shown = isReachable && (isLive || canStart);
  return [
    [shown, 'divider'],
    [shown && !isLive && !hasLocationButton, 'Share location...', 'shareLocation', 'map-marker'],
    [shown && ownShare !== null && !ownShare.isPaused, 'Pause sharing', 'pauseLocation', 'pause'],
    [shown && ownShare !== null && ownShare.isPaused, 'Resume sharing', 'resumeLocation', 'play'],
    [shown && isLive && !hasLocationButton, 'Stop sharing location', 'shareLocation', 'map-marker-off'],
    [shown && !isLive && isTwoWay, 'Request location...', 'requestLocation', 'map-marker-question'],
    [
      shown && isLive && Boolean(ownShare?.canBeSimulated),
      isSimulating ? 'Stop simulator' : 'Start simulator',
      'simulateToggle',
      isSimulating ? 'stop' : 'play',
    ],
    [hasSessions, 'Location sessions...', 'locationSessions', 'map-marker-multiple'],
  ];
}

function entries(rows: readonly Row[]): MenuEntry[] {
  const list: MenuEntry[] = [];
  for (const row of rows.filter(([shown]) => shown)) {
    if (row.length === 4) {
      const [, label, action, icon] = row;
      list.push({ label, action, icon });
    } else if (list.length > 0 && list.at(-1) !== 'divider') list.push('divider');
  }
  // A line stands between two groups, and nowhere else.
  return list.at(-1) === 'divider' ? list.slice(0, -1) : list;
}
