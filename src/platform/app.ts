import type { Subscription } from './subscription';

export type AppState = 'active' | 'inactive' | 'background';

/** The app's place on the phone: in front or not, links, the back button. */
export interface AppHost {
  state(): AppState;
  onState(changed: (state: AppState) => void): Subscription;

  /** The link that opened the app, or null. */
  launchUrl(): Promise<string | null>;
  onUrl(opened: (event: { url: string }) => void): Subscription;
  /** Hands an address to whoever on the phone opens it; rejects when nobody does. */
  open(url: string): Promise<void>;

  /** Newest handler first; one that answers true has dealt with it. Unhandled, the app goes to the background. */
  onBack(pressed: () => boolean): Subscription;
}

export interface KeyboardFrame {
  height: number;
  top: number;
}

export interface Keyboard {
  onShow(shown: (frame: KeyboardFrame) => void): Subscription;
  onHide(hidden: () => void): Subscription;
  dismiss(): void;
  /** Somebody types on a computer's keys, and not on the screen. */
  isPhysical(): boolean;
}

export interface Insets {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

export type Appearance = 'light' | 'dark';

export interface WindowSize {
  width: number;
  height: number;
}

/** The app's window on the phone's screen. */
export interface AppWindow {
  size(): WindowSize;
  onSize(changed: (size: WindowSize) => void): Subscription;
  insets(): Insets;
  onInsets(changed: (insets: Insets) => void): Subscription;
  setStatusBar(options: {
    hidden: boolean;
    style?: 'light-content' | 'dark-content' | 'default';
    color?: string;
  }): void;
  appearance(): Appearance;
  onAppearance(changed: (appearance: Appearance) => void): Subscription;
}

export interface AlertButton {
  text: string;
  style?: 'default' | 'cancel' | 'destructive';
  onPress?: () => void;
}

/** The phone's own alert, drawn above the app. */
export interface SystemAlert {
  show(
    title: string,
    message: string,
    buttons: AlertButton[],
    options?: { cancelable?: boolean; onDismiss?: () => void },
  ): void;
}
