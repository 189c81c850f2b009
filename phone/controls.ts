import type { Appearance, Insets, WindowSize } from '../src/platform/app';
import type { Permission, PermissionAnswer } from '../src/platform/permissions';
import type { NetworkSwitch } from './network/NetworkSwitch';
import type { Person } from './Person';
import {
  type CallMedia,
  type CardsPage,
  type Connection,
  type DoNotDisturbSettings,
  type Headset,
  type OwnCard,
  type PhoneView,
  type SettingsPage,
  showsCards,
  showsLock,
} from './PhoneView';
import type { AnswerTo, QuestionKind, QuestionOf } from './questions';
import type { Screen } from './Screen';
import type { AppPlace } from './system/AppPlace';
import type { CallCards } from './system/CallCards';
import type { CallSound } from './system/CallSound';
import type { DoNotDisturb } from './system/DoNotDisturb';
import type { Notices } from './system/Notices';
import type { CardForm, PhoneBookCards } from './system/PhoneBookCards';
import type { PhoneWindow } from './system/PhoneWindow';
import type { PhonePermissions } from './system/PhonePermissions';
import type { PushLine } from './system/PushLine';
import type { Whereabouts } from './system/Whereabouts';
import type { ScreenCapture } from './system/ScreenCapture';
import type { GivenShare, SharingDesk } from './system/SharingDesk';

/** What a person can do to a phone: the tester's panel offers it, and tests call it. */
export interface PhoneControls {
  /** What the phone shows now; the same record until something changes. */
  view(): PhoneView;
  /** Called after every change; answers the way to stop. */
  watch(changed: () => void): () => void;

  home(): void;
  showAppSwitcher(): void;
  /** Brings the app to the front, and starts it when it is closed. */
  openApp(): void;
  closeApp(): void;
  /** As apps end that did something wrong: the phone remembers it. */
  failApp(how: 'crash' | 'native crash' | 'not responding'): void;
  pressBack(): void;
  lock(): void;
  unlock(): void;
  /** Whether anybody can see the phone: a hidden tab counts as the background. */
  setPageVisible(isVisible: boolean): void;
  openLink(url: string): void;
  shareIntoApp(share: GivenShare): Promise<void>;

  connect(connection: Connection): void;
  setPermission(permission: Permission, answer: PermissionAnswer): void;
  setPosition(position: PhoneView['position']): void;
  loseSatellites(isLost: boolean): void;
  /** The phone's own switch, and whom it lets through. */
  setDoNotDisturb(change: Partial<DoNotDisturbSettings>): void;
  preferConversation(address: string, isPriority: boolean): void;
  /** The phone's own app for contacts, at its list or at another page. */
  openCards(page?: CardsPage): void;
  /** Adds a card, or changes the one that has the id. */
  saveCard(card: CardForm): Promise<void>;
  leaveCards(): void;
  photoOnCard(card: OwnCard): Promise<Blob | null>;
  showSettings(page: SettingsPage): void;

  resize(size: WindowSize): void;
  rotate(): void;
  setInsets(insets: Insets): void;
  fold(isFolded: boolean): void;
  setAppearance(appearance: Appearance): void;
  /** Only the app in front has one. */
  showKeyboard(): void;
  hideKeyboard(): void;

  answer<Kind extends QuestionKind>(question: QuestionOf<Kind>, answer: AnswerTo<Kind>): void;
  /** The open question of a kind, as soon as the app has asked it. */
  whenAsked<Kind extends QuestionKind>(kind: Kind): Promise<QuestionOf<Kind>>;

  openTray(isOpen: boolean): void;
  /** Takes it out of the tray and opens the app, which hears of it. */
  tapNotification(id: string): void;
  dismissNotification(id: string): void;
  vibrate(pattern: number[]): void;

  /** Android: with sound alone, or with a picture too; without a choice, with what the caller offers. */
  answerCall(uuid: string, media?: CallMedia): void;
  endCall(uuid: string): void;
  muteCall(uuid: string, muted: boolean): void;
  pressCallKeys(uuid: string, digits: string): void;
  /** Outside the app, where its calls stand too. */
  dial(handle: string, options?: { video?: boolean }): void;
  plugHeadset(isPlugged: boolean, headset?: Headset): void;
  /** Answers what rings, ends what goes on, and otherwise asks for a call. */
  pressHeadset(): void;
  holdToEar(isNear: boolean): void;
  /** What an app captures of the screen ends. */
  stopCapture(): void;
  freezeCamera(isFrozen: boolean): void;
  /** The light that nobody can switch off while camera or microphone is open. */
  showInUse(inUse: PhoneView['inUse']): void;
}

interface PhoneParts {
  screen: Screen;
  person: Person;
  place: AppPlace;
  window: PhoneWindow;
  permissions: PhonePermissions;
  network: NetworkSwitch;
  sharing: SharingDesk;
  whereabouts: Whereabouts;
  sound: CallSound;
  calls: CallCards;
  cards: PhoneBookCards;
  doNotDisturb: DoNotDisturb;
  notices: Notices;
  pushLine: PushLine;
  capture: ScreenCapture;
}

export function phoneControls(parts: PhoneParts): PhoneControls {
  const { screen, person, place, window, permissions, network, sharing, whereabouts, sound, calls } = parts;
  const { capture, cards, doNotDisturb, notices, pushLine } = parts;
  return {
    view: () => screen.view,
    watch: (changed) => screen.watch(changed),

    home: () => place.moveTo('background'),
    showAppSwitcher: () => place.moveTo('switcher'),
    openApp: () => place.bringToFront(),
    closeApp: () => place.end('closed by its owner'),
    failApp: (how) => place.end(how),
    pressBack() {
      if (screen.view.isTrayOpen) return screen.change({ isTrayOpen: false });
      if (showsCards(screen.view)) return cards.back();
      const isAppInFront = screen.view.place === 'front' && !showsLock(screen.view);
      if (isAppInFront && person.closeNewest()) return;
      if (isAppInFront && screen.view.keyboard) window.hideKeyboard();
      else place.pressBack();
    },
    lock: () => place.lock(true),
    unlock: () => place.lock(false),
    setPageVisible: (isVisible) => place.setPageVisible(isVisible),
    openLink: (url) => place.openLink(url),
    shareIntoApp: (share) => sharing.shareIntoApp(share),

    connect(connection) {
      network.connect(connection);
      if (connection !== 'none') pushLine.connectNow();
    },
    setPermission: (permission, answer) => permissions.set(permission, answer),
    setPosition: (position) => whereabouts.moveTo(position),
    loseSatellites: (isLost) => whereabouts.loseSatellites(isLost),
    setDoNotDisturb: (change) => doNotDisturb.change(change),
    preferConversation: (address, isPriority) => doNotDisturb.prefer(address, isPriority),
    openCards: (page = { kind: 'list' }) => cards.open(page),
    saveCard: (card) => cards.save(card),
    leaveCards: () => cards.leave(),
    photoOnCard: (card) => cards.photoOf(card),
    showSettings: (page) => place.showSettings(page),

    resize: (size) => window.resize(size),
    rotate: () => window.resize({ width: screen.view.size.height, height: screen.view.size.width }),
    setInsets: (insets) => window.setInsets(insets),
    fold(isFolded) {
      screen.change({ isFolded });
      sound.report();
    },
    setAppearance: (appearance) => window.setAppearance(appearance),
    showKeyboard: () => window.showKeyboard(),
    hideKeyboard: () => window.hideKeyboard(),

    answer: (question, answer) => person.answer(question, answer),
    whenAsked: (kind) => person.whenAsked(kind),

    openTray: (isTrayOpen) => screen.change({ isTrayOpen }),
    tapNotification: (id) => notices.tap(id),
    dismissNotification: (id) => notices.dismiss(id),
    vibrate: (vibration) => screen.change({ vibration }),

    answerCall: (uuid, media) => calls.answer(uuid, media),
    endCall: (uuid) => calls.end(uuid),
    muteCall: (uuid, muted) => calls.mute(uuid, muted),
    pressCallKeys: (uuid, digits) => calls.pressKeys(uuid, digits),
    dial: (handle, { video = false } = {}) => calls.dial(handle, video),
    plugHeadset: (isPlugged, headset = 'WIRED_HEADSET') => sound.plug(headset, isPlugged),
    pressHeadset() {
      const ringing = screen.view.calls.find((card) => card.state === 'ringing');
      const running = screen.view.calls.at(-1);
      if (ringing) calls.answer(ringing.uuid);
      else if (running) calls.end(running.uuid);
      else if (screen.view.os === 'android') place.askByVoice();
    },
    holdToEar: (isNear) => sound.holdToEar(isNear),
    stopCapture: () => capture.stop(),
    freezeCamera: (isCameraFrozen) => screen.change({ isCameraFrozen }),
    showInUse: (inUse) => screen.change({ inUse }),
  };
}
