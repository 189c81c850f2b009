import type { AppState, Appearance, Insets, KeyboardFrame, WindowSize } from '../src/platform/app';
import type { Os } from '../src/platform/device';
import type { DndBypassStatus } from '../src/platform/modules';
import type { LocalNotification } from '../src/platform/notifications';
import type { Permission, PermissionAnswer } from '../src/platform/permissions';
import type { PhoneBookCard } from '../src/platform/phoneBook';
import type { PhoneOptions } from './PhoneOptions';
import type { CardForm } from './system/PhoneBookCards';
import type { Question } from './questions';
import { seededPhoneBook } from './system/seededPhoneBook';
import { firstPosition } from './system/Whereabouts';

export type Connection = 'wifi' | 'cellular' | 'none';

/** Where the app is on the phone while it runs: its page in the phone's settings takes its place too, and the phone book. */
export type Place = 'front' | 'switcher' | 'settings' | 'cards' | 'background';

export interface StatusBar {
  hidden: boolean;
  style: 'light-content' | 'dark-content' | 'default';
  color: string | null;
}

export interface ShownNotification extends LocalNotification {
  id: string;
  /** It lies in the tray, without a banner. */
  isSilent?: boolean;
}

export interface OwnCard extends PhoneBookCard {
  isStarred: boolean;
}

/** A page of the phone's own app for contacts. */
export type CardsPage = { kind: 'list' } | { kind: 'card'; recordID: string } | { kind: 'form'; card: CardForm };

export interface OpenCards {
  page: CardsPage;
  /** With which it was opened. */
  first: CardsPage;
  /** The app has sent its user there. */
  isForApp: boolean;
  /** iOS: the app stays in front, below it. */
  isOverApp: boolean;
}

/** The phone's own, whatever the app thinks of it. */
export interface DoNotDisturbSettings {
  isOn: boolean;
  /** Whose calls pass while it is on. */
  calls: DndBypassStatus['callSenders'];
  messages: DndBypassStatus['conversationSenders'];
  /** The app may choose who passes. */
  isAppTrusted: boolean;
}

/** Somebody whose messages have shown on the phone. */
export interface Conversation {
  address: string;
  name: string;
  isPriority: boolean;
}

export type SettingsPage = 'app' | 'do-not-disturb';

/** A call on the phone's own call screen. */
export interface CallCard {
  uuid: string;
  name: string;
  handle: string;
  hasVideo: boolean;
  state: 'ringing' | 'dialling' | 'active';
  muted: boolean;
  /** It shows, and nothing more: do-not-disturb is on. */
  isSilent?: boolean;
}

export type Headset = 'WIRED_HEADSET' | 'BLUETOOTH_SCO' | 'USB_HEADSET';
/** With what a call is answered on its card. */
export type CallMedia = 'audio' | 'video';
export type CallTone = 'ringtone' | 'ringback' | 'busy';

/** Everything of a phone that a person can see or feel. A new record for every change, so it can be compared by identity. */
export interface PhoneView {
  readonly name: string;
  readonly os: Os;
  /** What the app is told about its place; null while it is closed. */
  readonly appState: AppState | null;
  readonly place: Place;
  readonly isLocked: boolean;
  /** A call was answered on the lock screen: the app lies above it until it is left. */
  readonly isAboveLock: boolean;
  readonly settingsPage: SettingsPage;
  readonly doNotDisturb: DoNotDisturbSettings;
  readonly conversations: readonly Conversation[];
  readonly phoneBook: readonly OwnCard[];
  readonly cards: OpenCards | null;
  readonly size: WindowSize;
  readonly insets: Insets;
  readonly isFolded: boolean;
  readonly statusBar: StatusBar;
  readonly isImmersive: boolean;
  readonly appearance: Appearance;
  readonly keyboard: KeyboardFrame | null;
  readonly connection: Connection;
  /** Where the phone is; the accuracy in metres. */
  readonly position: { latitude: number; longitude: number; accuracy: number };
  readonly hasSatellites: boolean;
  /** The app follows the phone, and says so in the status bar. */
  readonly isFollowed: boolean;
  readonly permissions: Readonly<Record<Permission, PermissionAnswer>>;
  /** Alerts, permission prompts, pickers and sheets above the app, newest last: the newest is the one to answer. */
  readonly questions: readonly Question[];
  readonly notifications: readonly ShownNotification[];
  /** The notifications are pulled down over whatever the phone shows. */
  readonly isTrayOpen: boolean;
  readonly badge: number;
  readonly clipboard: string;
  /** Milliseconds on, off, on...; a new list for each time the phone shakes, an empty one when it stops. */
  readonly vibration: readonly number[];
  /** Lie above every app, oldest first. */
  readonly calls: readonly CallCard[];
  readonly callTone: CallTone | null;
  /** The type of the device that calls are heard from. */
  readonly soundGoesTo: string;
  readonly headsets: readonly Headset[];
  readonly isAtEar: boolean;
  readonly isScreenDark: boolean;
  /** The screen doesn't go dark by itself. */
  readonly staysOn: boolean;
  /** The lights of camera and microphone. */
  readonly inUse: { readonly camera: boolean; readonly microphone: boolean };
  /** Whether an app has the screen; on iOS it waits for the broadcast first. */
  readonly capture: 'waiting' | 'running' | null;
  /** Where somebody has pointed last, in fractions of the screen: drawn above every app. */
  readonly pointer: { readonly x: number; readonly y: number } | null;
  /** The camera stays open, and gives no pictures. */
  readonly isCameraFrozen: boolean;
  /** Links that the app handed to the rest of the phone, oldest first. */
  readonly openedLinks: readonly string[];
}

const NO_INSETS = { top: 0, right: 0, bottom: 0, left: 0 };

/** The lock screen covers all but the cards of calls. */
export const showsLock = ({ isAboveLock, isLocked }: PhoneView): boolean => isLocked && !isAboveLock;

export function showsCards(view: PhoneView): boolean {
  const { appState, cards, place } = view;
  if (!cards || showsLock(view)) return false;
  return cards.isOverApp ? place === 'front' && appState !== null : place === 'cards';
}

export function firstView({
  name,
  os = 'android',
  permissions = 'denied',
  phoneBook = seededPhoneBook,
}: PhoneOptions): PhoneView {
  return {
    name,
    os,
    appState: null,
    place: 'front',
    isLocked: false,
    isAboveLock: false,
    settingsPage: 'app',
    doNotDisturb: { isOn: false, calls: 'starred', messages: 'priority', isAppTrusted: false },
    conversations: [],
    phoneBook: phoneBook.map((card) => ({ ...card, isStarred: false })),
    cards: null,
    size: { width: 390, height: 844 },
    insets: NO_INSETS,
    isFolded: false,
    statusBar: { hidden: false, style: 'default', color: null },
    isImmersive: false,
    appearance: 'light',
    keyboard: null,
    connection: 'wifi',
    position: firstPosition(name),
    hasSatellites: true,
    isFollowed: false,
    permissions: {
      camera: permissions,
      microphone: permissions,
      contacts: permissions,
      notifications: permissions,
      location: permissions,
      'location-always': permissions,
      bluetooth: permissions,
      'phone-numbers': permissions,
      storage: permissions,
      'display-over-apps': permissions,
    },
    questions: [],
    notifications: [],
    isTrayOpen: false,
    badge: 0,
    clipboard: '',
    vibration: [],
    calls: [],
    callTone: null,
    soundGoesTo: 'BUILTIN_EARPIECE',
    headsets: [],
    isAtEar: false,
    isScreenDark: false,
    staysOn: false,
    inUse: { camera: false, microphone: false },
    capture: null,
    pointer: null,
    isCameraFrozen: false,
    openedLinks: [],
  };
}
