import type { Appearance, AppWindow, Insets, Keyboard, KeyboardFrame, WindowSize } from '../../src/platform/app';
import { Listeners } from '../Listeners';
import type { Run } from '../Run';
import type { Screen } from '../Screen';

const KEYBOARD_HEIGHT = 300;

/** The app's window on the phone's screen, with the keyboard that covers a part of it. */
export class PhoneWindow {
  private readonly sizes = new Listeners<WindowSize>();
  private readonly allInsets = new Listeners<Insets>();
  private readonly appearances = new Listeners<Appearance>();
  private readonly shown = new Listeners<KeyboardFrame>();
  private readonly hidden = new Listeners<void>();
  constructor(private readonly screen: Screen) {
    screen.watch(() => {
      if (screen.view.appState !== 'active') this.hideKeyboard();
    });
  }

  facility(run: Run): AppWindow {
    return {
      size: () => this.screen.view.size,
      onSize: (changed) => this.sizes.add(run, changed),
      insets: () => this.screen.view.insets,
      onInsets: (changed) => this.allInsets.add(run, changed),
      setStatusBar: ({ hidden, style = 'default', color = null }) =>
        this.screen.change({ statusBar: { hidden, style, color } }),
      appearance: () => this.screen.view.appearance,
      onAppearance: (changed) => this.appearances.add(run, changed),
    };
  }

  keyboard(run: Run): Keyboard {
    return {
      onShow: (shown) => this.shown.add(run, shown),
      onHide: (hidden) => this.hidden.add(run, hidden),
      dismiss: () => this.hideKeyboard(),
      isPhysical: () => !globalThis.matchMedia?.('(pointer: coarse)').matches,
    };
  }

  resize(size: WindowSize): void {
    const { width, height } = this.screen.view.size;
    if (size.width === width && size.height === height) return;
    this.screen.change({ size });
    this.sizes.tell(size);
    if (this.screen.view.keyboard) this.showKeyboard();
  }

  setInsets(insets: Insets): void {
    this.screen.change({ insets });
    this.allInsets.tell(insets);
  }

  setAppearance(appearance: Appearance): void {
    if (appearance === this.screen.view.appearance) return;
    this.screen.change({ appearance });
    this.appearances.tell(appearance);
  }

  showKeyboard(): void {
    const { appState, size } = this.screen.view;
    if (appState !== 'active') return;
    const height = Math.min(KEYBOARD_HEIGHT, size.height / 2);
    const keyboard = { height, top: size.height - height };
    this.screen.change({ keyboard });
    this.shown.tell(keyboard);
  }

  hideKeyboard(): void {
    if (!this.screen.view.keyboard) return;
    this.screen.change({ keyboard: null });
    this.hidden.tell();
  }
}
