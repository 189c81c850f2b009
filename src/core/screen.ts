import type { Insets, WindowSize } from '../platform/app';
import { phone } from '../platform/phone';
import { layoutFor, looksFolded } from './layout';
import type { Nuvra } from './Nuvra';
import { operations } from './operations';

/** How the screen lies, and what covers it. */
export const screen = operations({
  get isLandscape(): boolean {
    return this.state.orientation === 'landscape';
  },

  /** Without a size, from the size that was laid out last, else from the window's. */
  _detectOrientation(size?: Partial<WindowSize>): void {
    const { isFolded } = this.state;
    const known = layoutSize(this);
    const layout = layoutFor({ width: size?.width || known.width, height: size?.height || known.height }, isFolded);
    const names = Object.keys(layout) as (keyof typeof layout)[];
    if (names.some((name) => layout[name] !== this.state[name])) this.setState(layout);
  },

  /** Whether screens lay themselves out for a folded phone. */
  _uiIsFolded(): boolean {
    return looksFolded(this.state.isFolded, phone.device.os, layoutSize(this));
  },

  async _readFontScale(): Promise<void> {
    const fontScale = await phone.device.fontScale();
    if (fontScale > 0 && fontScale !== this.state.fontScale) this.setState({ fontScale });
  },

  areInsetsValid(insets: Insets | null | undefined): boolean {
    return Boolean(insets) && !sameInsets(insets!, this.state.insets);
  },

  onInsetsChange(insets: Insets): void {
    if (this.areInsetsValid(insets)) this.setState({ insets: { ...insets } });
  },

  /** For a chat viewer; `enableFullScreen` is for a call's video. */
  setFullScreen(fullScreen: boolean): void {
    this.setState({ fullScreen });
  },

  enableFullScreen(): void {
    this.setState({ fullscreen: true });
  },

  disableFullScreen(): void {
    this.setState({ fullscreen: false });
  },

  _keyboardDidShow(): void {
    this.setState({ keyboardVisible: true });
  },

  _keyboardDidHide(): void {
    this.setState({ keyboardVisible: false });
  },

  /** Also called when only a colour changed: writing the same value redraws everything. */
  onDarkModeChanged(dark: boolean): void {
    this.setState({ dark });
  },

  setChatReactionMode(flag: boolean): void {
    if (this.state.chatReactionMode !== flag) this.setState({ chatReactionMode: flag });
  },
});

function layoutSize(root: Nuvra): WindowSize {
  const { Height_Layout, Width_Layout } = root.state;
  const size = phone.window.size();
  return { width: Width_Layout || size.width, height: Height_Layout || size.height };
}

const sameInsets = (one: Insets, other: Insets): boolean =>
  one.top === other.top && one.right === other.right && one.bottom === other.bottom && one.left === other.left;
