import type { AppState as PhoneAppState, Insets } from '../platform/app';
import { phone } from '../platform/phone';
import type { SessionButtons } from '../screens/home/readyBoxState';

interface ScreenStateOfAccount {
  status: StatusLine | null;
  navbarSystemMessage: string | null;
  loading: string | null;
  navigationItems: NavigationItems;
  historyFilter: string | null;
  activeContactsFilter: string | null;
  searchMessages: boolean;
  searchContacts: boolean;
  sortBy: string;
  messageZoomFactor: number;
  chatReactionMode: boolean;
  guidePoint: { x: number; y: number; id: number } | null;
  chatScrollTrigger: number;
  isTyping: boolean;
  isTexting: boolean;
  pinned: boolean;
  showConferenceModal: boolean;
  showQRCodeScanner: boolean;
  /** A chat viewer fills the screen. */
  fullScreen: boolean;
  /** A call's video fills the screen: another thing than `fullScreen`. */
  fullscreen: boolean;
  /** What the home screen offers at this moment; null until it was drawn. */
  sessionButtons: SessionButtons | null;
  infoModalVisible: boolean;
  infoModalTitle: string;
  infoModalMessage: string;
}

/** Where the user is in the app, and how the screen lies. */
export interface ScreenState extends ScreenStateOfAccount {
  appState: PhoneAppState | null;
  inFocus: boolean;
  orientation: 'portrait' | 'landscape';
  isTablet: boolean;
  /** Empty until the window was laid out. */
  Height_Layout: number | '';
  Width_Layout: number | '';
  isFolded: boolean | null;
  keyboardVisible: boolean;
  fontScale: number;
  insets: Insets;
  appBarHeight: number | null;
  dark: boolean;
}

export interface StatusLine {
  msg: string;
  level: string;
}

export interface NavigationItems {
  today: boolean;
  recent: boolean;
  conference: boolean;
}

export const screenStateOfAccount = (): ScreenStateOfAccount => ({
  status: null,
  navbarSystemMessage: null,
  loading: null,
  navigationItems: { today: false, recent: false, conference: false },
  historyFilter: null,
  activeContactsFilter: null,
  searchMessages: false,
  searchContacts: false,
  sortBy: 'timestamp',
  messageZoomFactor: 1,
  chatReactionMode: false,
  guidePoint: null,
  chatScrollTrigger: 0,
  isTyping: false,
  isTexting: false,
  pinned: false,
  showConferenceModal: false,
  showQRCodeScanner: false,
  fullScreen: false,
  fullscreen: false,
  sessionButtons: null,
  infoModalVisible: false,
  infoModalTitle: '',
  infoModalMessage: '',
});

export const firstScreenState = (dark: boolean): Omit<ScreenState, keyof ScreenStateOfAccount> => ({
  appState: null,
  inFocus: true,
  orientation: 'portrait',
  isTablet: phone.device.isTablet,
  Height_Layout: '',
  Width_Layout: '',
  isFolded: null,
  keyboardVisible: false,
  fontScale: 1,
  insets: { bottom: 0, left: 0, right: 0, top: 0 },
  appBarHeight: null,
  dark,
});
