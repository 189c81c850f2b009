import { phone } from '../../../platform/phone';
import type { Subscription } from '../../../platform/subscription';

/** Milliseconds. */
export interface SoundState {
  isPlaying: boolean;
  position: number;
  /** 0 until it is known. */
  duration: number;
}

export const silence: SoundState = { isPlaying: false, position: 0, duration: 0 };

/** One for all sounds of the screen: memos that wait, voice messages, recordings. It goes by the phone's own position. */
export class SoundPlayer {
  private state = silence;
  private listening: Subscription | null = null;
  private startAt = 0;

  constructor(
    private readonly changed: (state: SoundState) => void,
    private readonly ended: () => void,
  ) {}

  /** `from`: percent. */
  async play(path: string, from: number, duration: number): Promise<void> {
    this.stop();
    this.startAt = from;
    this.change({ isPlaying: true, position: (from / 100) * duration, duration });
    const listening = phone.recorder.onPlaying((progress) => this.report(progress));
    this.listening = listening;
    try {
      await phone.recorder.play(path);
      // It takes a moment to begin, and somebody may have been faster.
      if (this.listening === listening && !this.state.isPlaying) phone.recorder.pause();
    } catch (error) {
      console.log('_beginMsgPlayback error', (error as Error).message);
      if (this.listening === listening) this.halt();
    }
  }

  /** It goes on from here, also after it was moved. */
  pause(): void {
    phone.recorder.pause();
    this.change({ isPlaying: false });
  }

  /** False when there is nothing to go on with. */
  resume(): boolean {
    if (!this.listening) return false;
    phone.recorder.resume();
    this.change({ isPlaying: true });
    return true;
  }

  /** While the user moves the knob. */
  hold(): void {
    if (this.state.isPlaying) phone.recorder.pause();
  }

  /** Also before it plays: then it begins there. */
  seek(percent: number, duration: number): void {
    if (duration <= 0) return;
    const position = (percent / 100) * duration;
    this.change({ position, duration });
    if (!this.listening) return;
    phone.recorder.seek(position);
    if (this.state.isPlaying) phone.recorder.resume();
  }

  stop(): void {
    if (this.listening) phone.recorder.stop();
    this.halt();
    this.change(silence);
  }

  private report({ duration, position }: { position: number; duration: number }): void {
    if (!(duration > 0)) return;
    const from = (this.startAt / 100) * duration;
    this.startAt = 0;
    if (from > 0) {
      phone.recorder.seek(from);
      return this.change({ position: from, duration });
    }
    if (!this.state.isPlaying) return;
    if (position < duration) return this.change({ position, duration });
    this.change({ position: duration, duration });
    this.stop();
    this.change({ ...silence, duration });
    this.ended();
  }

  private halt(): void {
    this.listening?.remove();
    this.listening = null;
    this.change({ isPlaying: false });
  }

  private change(news: Partial<SoundState>): void {
    this.state = { ...this.state, ...news };
    this.changed(this.state);
  }
}
