import type { Insets, WindowSize } from '../platform/app';
import { operations } from './operations';

/** How the screen lies, and what covers it. */
export const screen = operations({
  get isLandscape(): boolean {
    return this.state.orientation === 'landscape';
  },

  _detectOrientation(_size?: WindowSize): void {},

  _uiIsFolded(): boolean {
    return this.state.isFolded === true;
  },

  areInsetsValid(insets: Insets | null | undefined): boolean {
    return Boolean(insets) && !sameInsets(insets!, this._insets);
  },

  /** Called while drawing, so the state follows on the next turn. */
  onInsetsChange(insets: Insets): void {
    if (!this.areInsetsValid(insets)) return;
    this._insets = { ...insets };
    if (!sameInsets(insets, this.state.insets)) this.owned.after(0, () => this.setState({ insets: { ...insets } }));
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

const sameInsets = (one: Insets, other: Insets): boolean =>
  one.top === other.top && one.right === other.right && one.bottom === other.bottom && one.left === other.left;
