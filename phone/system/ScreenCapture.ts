import type { Ground } from '../Ground';
import type { Person } from '../Person';
import type { Run } from '../Run';
import type { Screen } from '../Screen';

/** The phone's screen as a picture that can be sent. */
export interface ScreenPicture {
  readonly stream: MediaStream;
  /** From now on it shows the screen. In a browser, somebody must have pressed something a moment ago. */
  show(): Promise<void>;
  /** The app hears of it, as of every picture that the phone takes away. */
  end(): void;
}

/** What a run of the app gets of it. */
export interface CaptureFacility {
  getDisplayMedia(): Promise<MediaStream>;
  showBroadcastPicker: (() => void) | null;
}

/** Lends the phone's whole screen to the app, whatever lies in front, and takes it back. */
export class ScreenCapture {
  private picture: ScreenPicture | null = null;

  constructor(
    private readonly screen: Screen,
    private readonly person: Person,
    private readonly open: Ground['captureScreen'],
  ) {}

  facility(run: Run): CaptureFacility {
    run.over.addEventListener('abort', () => this.stop());
    const isAndroid = this.screen.view.os === 'android';
    return {
      getDisplayMedia: () => (isAndroid ? this.ask(run) : this.prepare()),
      showBroadcastPicker: isAndroid ? null : () => void this.offer(run),
    };
  }

  /** By the person at the phone, or because the app is gone. */
  stop(): void {
    const { picture } = this;
    this.picture = null;
    this.screen.change({ capture: null });
    picture?.end();
  }

  private async ask(run: Run): Promise<MediaStream> {
    const isAllowed = await this.person.ask(run, 'capture', null);
    if (!isAllowed) throw new DOMException('The screen may not be captured', 'NotAllowedError');
    const stream = await this.prepare();
    await this.begin();
    return stream;
  }

  /** iOS gives the picture at once, and nothing to see on it before the broadcast. */
  private async prepare(): Promise<MediaStream> {
    this.stop();
    const picture = this.open(
      () => this.screen.view.size,
      () => {
        // A broadcast is the system's: it goes on until somebody stops it in the sheet or in the status bar.
        const { capture, os } = this.screen.view;
        if (this.picture === picture && !(os === 'ios' && capture === 'running')) this.stop();
      },
    );
    this.picture = picture;
    this.screen.change({ capture: 'waiting' });
    return picture.stream;
  }

  private async begin(): Promise<void> {
    const { picture } = this;
    if (!picture) return;
    try {
      await picture.show();
      if (this.picture === picture) this.screen.change({ capture: 'running' });
    } catch (error) {
      if (this.picture === picture) this.stop();
      throw error;
    }
  }

  private async offer(run: Run): Promise<void> {
    const isRunning = this.screen.view.capture === 'running';
    const isPressed = await this.person.ask(run, 'broadcast', { isRunning });
    if (!isPressed) return;
    if (isRunning) this.stop();
    else await this.begin().catch((error: unknown) => console.warn('The screen is not broadcast:', error));
  }
}
