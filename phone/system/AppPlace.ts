import type { AppHost, AppState } from '../../src/platform/app';
import type { Os } from '../../src/platform/device';
import { Listeners } from '../Listeners';
import type { AppExits, ExitReason } from './AppExits';
import type { NativeLog } from './NativeLog';
import type { Run } from '../Run';
import { type Place, type SettingsPage, showsLock } from '../PhoneView';
import type { Screen } from '../Screen';

type BackHandler = { run: Run; pressed: () => boolean };

/** Schemes that something on the phone opens; "nuvra:" comes back to the app itself. */
const openable: Record<Os, string[]> = {
  android: ['https:', 'http:', 'mailto:', 'tel:', 'geo:', 'market:'],
  ios: ['https:', 'http:', 'mailto:', 'tel:', 'maps:', 'itms-apps:', 'app-settings:'],
};

/** Where the app is on the phone, and what reaches it from there: links and the back button. */
export class AppPlace {
  private isPageVisible = true;
  private run: Run | null = null;
  private launchUrl: string | null = null;
  private startsUnseen = false;
  private voiceCommandAt = 0;
  private backHandlers: BackHandler[] = [];
  private readonly states = new Listeners<AppState>();
  private readonly urls = new Listeners<{ url: string }>();

  constructor(
    private readonly screen: Screen,
    private readonly launch: () => void,
    private readonly openOutside: (url: string) => void,
    private readonly exits: AppExits,
    private readonly log: NativeLog,
  ) {}

  get running(): Run | null {
    return this.run;
  }

  /** Ends the app, and remembers why. */
  end(reason: ExitReason): void {
    if (!this.run) return;
    this.exits.because(reason);
    this.run.close();
  }

  started(run: Run): void {
    this.log.write('The app has started');
    this.run = run;
    this.backHandlers = [];
    this.screen.change({ place: this.startsUnseen ? 'background' : 'front' });
    this.startsUnseen = false;
    run.over.addEventListener('abort', () => {
      if (this.run !== run) return;
      this.log.write(`The app has ended: ${this.exits.ended('nuvra') ?? 'its page was left'}`);
      this.run = null;
      this.launchUrl = null;
      this.screen.change({ isAboveLock: false });
      this.settle();
    });
    this.settle();
  }

  facility(run: Run): AppHost {
    return {
      state: () => this.state(),
      onState: (changed) => this.states.add(run, changed),
      launchUrl: async () => this.launchUrl,
      onUrl: (opened) => this.urls.add(run, opened),
      open: async (url) => this.openFromApp(url),
      onBack: (pressed) => {
        const handler = { run, pressed };
        this.backHandlers.push(handler);
        return { remove: () => void (this.backHandlers = this.backHandlers.filter((other) => other !== handler)) };
      },
    };
  }

  moveTo(place: Place): void {
    const isAboveLock = place === 'front' && this.screen.view.isAboveLock;
    this.screen.change({ place, isTrayOpen: false, isAboveLock });
    this.settle();
  }

  showSettings(settingsPage: SettingsPage = 'app'): void {
    this.screen.change({ settingsPage });
    this.moveTo('settings');
  }

  lock(isLocked: boolean): void {
    const { view } = this.screen;
    if (isLocked === view.isLocked && !view.isAboveLock) return;
    this.screen.change({ isLocked, isAboveLock: false, isTrayOpen: false });
    this.settle();
    if (this.screen.view.os !== 'android') return;
    for (const event of isLocked ? ['onScreenLock'] : ['onScreenOn', 'onScreenUnlock']) this.run?.emit(event);
  }

  setPageVisible(isVisible: boolean): void {
    this.isPageVisible = isVisible;
    this.settle();
  }

  bringToFront(): void {
    this.startsUnseen = false;
    this.moveTo('front');
    if (!this.run) this.launch();
  }

  /** For a call that was answered: nobody unlocks the phone for it. */
  bringAboveLock(): void {
    this.screen.change({ isAboveLock: this.screen.view.isLocked });
    this.bringToFront();
  }

  /** Whatever the phone shows, it goes on showing it. */
  startUnseen(): void {
    if (this.run) return;
    this.startsUnseen = true;
    this.screen.change({ place: 'background' });
    this.launch();
  }

  /** Brings the app to the front. When it has to start for it, the link is why. */
  openFor(url: string): void {
    if (!this.run) this.launchUrl = url;
    this.bringToFront();
  }

  openLink(url: string): void {
    this.openFor(url);
    this.urls.tell({ url });
  }

  /** A long press on the headset's button, which Android takes for a spoken wish to call. */
  askByVoice(): void {
    if (this.run) return this.run.emit('NuvraVoiceCommand', { source: 'headset' });
    this.voiceCommandAt = Date.now();
    this.bringToFront();
  }

  /** When the app was started by one. */
  takeVoiceCommand(): number {
    const at = this.voiceCommandAt;
    this.voiceCommandAt = 0;
    return at;
  }

  pressBack(): void {
    const { place } = this.screen.view;
    if (showsLock(this.screen.view) || place === 'background') return;
    if (place !== 'front') return this.moveTo('front');
    for (const { run, pressed } of [...this.backHandlers].reverse()) {
      if (run.over.aborted) continue;
      try {
        if (pressed()) return;
      } catch (error) {
        run.reportError(error);
      }
    }
    this.moveTo('background');
  }

  private openFromApp(url: string): void {
    const scheme = /^[a-z][a-z0-9+.-]*:/i.exec(url)?.[0].toLowerCase() ?? '';
    if (scheme === 'nuvra:') return this.openLink(url);
    if (!openable[this.screen.view.os].includes(scheme))
      throw new Error(`Nothing on this phone opens "${scheme || url}"`);
    if (scheme === 'app-settings:') return this.showSettings();
    this.screen.change({ openedLinks: [...this.screen.view.openedLinks, url] });
    this.openOutside(url);
  }

  private state(): AppState {
    const { place, os } = this.screen.view;
    if (showsLock(this.screen.view) || !this.isPageVisible) return 'background';
    if (place === 'front') return 'active';
    return os === 'ios' && place === 'switcher' ? 'inactive' : 'background';
  }

  private settle(): void {
    const before = this.screen.view.appState;
    const now = this.run ? this.state() : null;
    if (now === before) return;
    this.screen.change({ appState: now });
    if (now && before) this.states.tell(now);
  }
}
