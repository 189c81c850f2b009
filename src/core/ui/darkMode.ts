import { phone } from '../../platform/phone';
import type { Subscription } from '../../platform/subscription';
import { dayPalette, nightPalette, resolveNightBubbleColor, type ThemePalette } from './palettes';

export { NIGHT_BUBBLE_COLORS, type ThemePalette } from './palettes';

const modes = ['system', 'day', 'night'] as const;
export type ThemeMode = (typeof modes)[number];

type DarkListener = (dark: boolean) => void;
type ThemeListener = (palette: ThemePalette) => void;

/** Knows whether the app is drawn by day or by night, and tells who wants to hear of a change. */
export class DarkModeManager {
  private mode: ThemeMode = 'system';
  private nightBubbleColorId = 'blue';
  private night = nightPalette;
  private listeners: DarkListener[] = [];
  private themeListeners: ThemeListener[] = [];
  private subscription: Subscription | null = null;

  getMode(): ThemeMode {
    return this.mode;
  }

  /** Stored settings may hold any text: what is no mode changes nothing. */
  setMode(mode: string): void {
    const known = modes.find((one) => one === mode);
    if (!known || known === this.mode) return;
    this.mode = known;
    this.notifyListeners();
  }

  setDark(dark: boolean): void {
    this.setMode(dark ? 'night' : 'day');
  }

  isDark(): boolean {
    return this.mode === 'system' ? phone.window.appearance() === 'dark' : this.mode === 'night';
  }

  /** The same object until the palette changes. */
  getTheme(): ThemePalette {
    return this.isDark() ? this.night : dayPalette;
  }

  getNightBubbleColor(): string {
    return this.nightBubbleColorId;
  }

  setNightBubbleColor(wanted: string): void {
    const { id, color } = resolveNightBubbleColor(wanted);
    if (id === this.nightBubbleColorId) return;
    this.nightBubbleColorId = id;
    this.night = id === 'blue' ? nightPalette : { ...nightPalette, bubbleIncoming: color };
    this.notifyListeners();
  }

  addListener(listener: DarkListener): void {
    this.listeners = [...this.listeners, listener];
    this.followPhone();
  }

  removeListener(listener: DarkListener): void {
    this.listeners = this.listeners.filter((one) => one !== listener);
  }

  addThemeListener(listener: ThemeListener): void {
    this.themeListeners = [...this.themeListeners, listener];
    this.followPhone();
  }

  removeThemeListener(listener: ThemeListener): void {
    this.themeListeners = this.themeListeners.filter((one) => one !== listener);
  }

  notifyListeners(): void {
    const dark = this.isDark();
    const palette = this.getTheme();
    for (const listener of this.listeners) undisturbed(() => listener(dark));
    for (const listener of this.themeListeners) undisturbed(() => listener(palette));
  }

  cleanup(): void {
    this.subscription?.remove();
    this.subscription = null;
    this.listeners = [];
    this.themeListeners = [];
  }

  /** Begins with the first listener: modules load before the app has its phone. */
  private followPhone(): void {
    this.subscription ??= phone.window.onAppearance(() => {
      if (this.mode === 'system') this.notifyListeners();
    });
  }
}

/** One listener's error must not keep the others in the old colours. */
function undisturbed(tell: () => void): void {
  try {
    tell();
  } catch {}
}

/** The one that every screen asks. */
export const darkMode = new DarkModeManager();
