import type { Appearance, Insets, WindowSize } from '../src/platform/app';
import type { Permission, PermissionAnswer } from '../src/platform/permissions';
import type { NetworkSwitch } from './network/NetworkSwitch';
import type { Person } from './Person';
import type { Connection, PhoneView } from './PhoneView';
import type { AnswerTo, QuestionKind, QuestionOf } from './questions';
import type { Screen } from './Screen';
import type { AppPlace } from './system/AppPlace';
import type { PhoneWindow } from './system/PhoneWindow';
import { setPermission } from './system/permissions';
import type { GivenShare, SharingDesk } from './system/Sharing';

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
  pressBack(): void;
  lock(): void;
  unlock(): void;
  /** Whether anybody can see the phone: a hidden tab counts as the background. */
  setPageVisible(isVisible: boolean): void;
  openLink(url: string): void;
  shareIntoApp(share: GivenShare): Promise<void>;

  connect(connection: Connection): void;
  setPermission(permission: Permission, answer: PermissionAnswer): void;

  resize(size: WindowSize): void;
  rotate(): void;
  setInsets(insets: Insets): void;
  fold(isFolded: boolean): void;
  setAppearance(appearance: Appearance): void;
  showKeyboard(height?: number): void;
  hideKeyboard(): void;

  answer<Kind extends QuestionKind>(question: QuestionOf<Kind>, answer: AnswerTo<Kind>): void;
  /** The open question of a kind, as soon as the app has asked it. */
  whenAsked<Kind extends QuestionKind>(kind: Kind): Promise<QuestionOf<Kind>>;

  dismissNotification(id: string): void;
  vibrate(pattern: number[]): void;
}

const KEYBOARD_HEIGHT = 300;

export function phoneControls(
  screen: Screen,
  person: Person,
  place: AppPlace,
  window: PhoneWindow,
  network: NetworkSwitch,
  sharing: SharingDesk,
): PhoneControls {
  return {
    view: () => screen.view,
    watch: (changed) => screen.watch(changed),
    home: () => place.moveTo('background'),
    showAppSwitcher: () => place.moveTo('switcher'),
    openApp: () => place.bringToFront(),
    closeApp: () => place.running?.close(),
    pressBack: () => place.pressBack(),
    lock: () => place.lock(true),
    unlock: () => place.lock(false),
    setPageVisible: (isVisible) => place.setPageVisible(isVisible),
    openLink: (url) => place.openLink(url),
    shareIntoApp: (share) => sharing.shareIntoApp(share),
    connect: (connection) => network.connect(connection),
    setPermission: (permission, answer) => setPermission(screen, permission, answer),
    resize: (size) => window.resize(size),
    rotate: () => window.resize({ width: screen.view.size.height, height: screen.view.size.width }),
    setInsets: (insets) => screen.change({ insets }),
    fold: (isFolded) => {
      screen.change({ isFolded });
    },
    setAppearance: (appearance) => window.setAppearance(appearance),
    showKeyboard: (height = KEYBOARD_HEIGHT) => window.showKeyboard(height),
    hideKeyboard: () => window.hideKeyboard(),
    answer: (question, answer) => person.answer(question, answer),
    whenAsked: (kind) => person.whenAsked(kind),
    vibrate: (vibration) => screen.change({ vibration }),
    dismissNotification: (id) =>
      screen.change({ notifications: screen.view.notifications.filter((shown) => shown.id !== id) }),
  };
}
