import { Belongings } from '../../../foundation/belongings';
import { timestampedLog } from '../../../foundation/log';

/** "poor": the last frame stays. "gone": nobody would take it for live any more. "stale": a shared screen without news. */
export type PictureState = 'live' | 'poor' | 'gone' | 'stale';

export interface PictureCounters {
  bytes: number;
  frames: number;
}

const LOOK_EVERY_MS = 1000;
const POOR_AFTER_MS = 3000;
const GONE_AFTER_MS = 10_000;
const GIVE_UP_READING_MS = 5000;
/** A screen on which nothing moves sends little. */
const STALE_AFTER_MS = 15_000;
/** Pictures of the screen that were on their way when its sharing ended have come by then. */
const LAST_OF_SCREEN_MS = 500;
const LOOK_FOR_CAMERA_EVERY_MS = 100;
const FACE_AFTER_MS = 1000;

export interface PictureWatchOptions {
  isScreen: boolean;
  /** What the last frame shows that the user has before them. A picture that never came there can't have got worse. */
  seen: WeakMap<MediaStreamTrack, 'camera' | 'screen'>;
  /** Null when they can't be read. */
  readCounters(): Promise<PictureCounters | null>;
  changed(state: PictureState): void;
}

/** Tells how the other side's picture is, from its track and from what really arrives. */
export class PictureWatch {
  private readonly owned = new Belongings();
  private stall: Belongings | null = null;
  /** While nobody knows whether the camera is on. */
  private wait: Belongings | null = null;
  private state: PictureState | null = null;

  constructor(
    private readonly track: MediaStreamTrack | null,
    private readonly options: PictureWatchOptions,
  ) {
    if (track) this.follow(track);
    else this.become('gone');
  }

  private follow(track: MediaStreamTrack): void {
    for (const [event, happened] of [
      ['mute', () => this.muted()],
      ['unmute', () => this.unmuted()],
      ['ended', () => this.ended()],
    ] as const) {
      const heard = (): void => {
        timestampedLog('[video-track] [remote]', event, 'id=', track.id, 'remotePeerSharing=', this.options.isScreen);
        happened();
      };
      track.addEventListener(event, heard);
      this.owned.add(() => track.removeEventListener(event, heard));
    }
    const { isScreen, seen } = this.options;
    const lastSeen = seen.get(track);
    if (!isScreen && (lastSeen === 'screen' || (!lastSeen && !track.muted))) this.awaitCamera(track);
    else if (track.muted) this.muted();
    else this.unmuted();
  }

  stop(): void {
    this.stall?.release();
    this.wait?.release();
    this.owned.release();
  }

  private become(state: PictureState): void {
    if (state === this.state) return;
    this.state = state;
    this.options.changed(state);
  }

  private unmuted(): void {
    if (this.wait) return;
    this.options.seen.set(this.track!, this.options.isScreen ? 'screen' : 'camera');
    this.stall?.release();
    this.stall = null;
    this.become('live');
  }

  private ended(): void {
    this.options.seen.delete(this.track!);
    this.stall?.release();
    this.stall = null;
    this.stopWaiting();
    this.become('gone');
  }

  /**
   * Until it sends something. One that is off doesn't, which the track itself tells only after seconds. Meanwhile the
   * last frame of a shared screen is covered; whoever has just come to the call has none, and sees what comes at once.
   */
  private awaitCamera(track: MediaStreamTrack): void {
    const wait = new Belongings();
    this.wait = wait;
    const wasScreen = this.options.seen.delete(track);
    this.become(wasScreen ? 'gone' : 'live');
    const startedAt = Date.now();
    let frames = Infinity;
    const look = async (): Promise<void> => {
      const counters = track.muted ? null : await this.options.readCounters();
      if (!wait.lasts) return;
      if (counters && counters.frames <= frames) {
        frames = counters.frames;
        if (Date.now() - startedAt >= FACE_AFTER_MS) this.become('gone');
        return;
      }
      this.stopWaiting();
      if (track.muted) this.muted();
      else this.unmuted();
    };
    wait.after(wasScreen ? LAST_OF_SCREEN_MS : 0, () => wait.every(LOOK_FOR_CAMERA_EVERY_MS, () => void look()));
  }

  private stopWaiting(): void {
    this.wait?.release();
    this.wait = null;
  }

  private muted(): void {
    if (this.stall || this.wait) return;
    if (this.options.isScreen) {
      this.become('live');
      this.stall = new Belongings();
      this.stall.after(STALE_AFTER_MS, () => {
        timestampedLog('[video-track] [remote] no screen updates for 15s — the peer may only be looking at it');
        this.become('stale');
      });
    } else if (this.options.seen.has(this.track!)) {
      this.become('live');
      this.stall = this.lookForFrames();
    } else this.become('gone');
  }

  private lookForFrames(): Belongings {
    const stall = new Belongings();
    const startedAt = Date.now();
    let progressAt = startedAt;
    let last: PictureCounters | null = null;
    let reading: { since: number } | null = null;

    const look = async (): Promise<void> => {
      const since = Date.now();
      if (reading && since - reading.since < GIVE_UP_READING_MS) return;
      if (reading) timestampedLog('[video-track] [remote] getStats() probe stuck for 5s — abandoning it');
      const mine = { since };
      reading = mine;
      const counters = await this.options.readCounters();
      if (!stall.lasts || reading !== mine) return; // too late: others know better by now
      reading = null;
      const now = Date.now();
      const hasProgress = counters && last && (counters.bytes > last.bytes || counters.frames > last.frames);
      last = counters ?? last;
      if (hasProgress) {
        progressAt = now;
        if (this.state === 'gone')
          timestampedLog('[video-track] [remote] inbound video resumed — restoring the picture');
        if (now - startedAt >= POOR_AFTER_MS) this.become('poor');
        return;
      }
      const stillFor = now - progressAt;
      if (stillFor >= GONE_AFTER_MS && counters && this.state !== 'gone') {
        timestampedLog('[video-track] [remote] inbound video flat for 10s — showing the avatar');
        this.become('gone');
      } else if (stillFor >= POOR_AFTER_MS && this.state === 'live') {
        timestampedLog('[video-track] [remote] no new frames for 3s — holding the last frame');
        this.become('poor');
      }
    };
    stall.every(LOOK_EVERY_MS, () => void look());
    return stall;
  }
}
