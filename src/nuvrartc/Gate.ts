/** What the user lets others hear and see. */
export interface Lets {
  audio: boolean;
  video: boolean;
}

/**
 * Decides what leaves the phone in one call: nothing until its user says so, however late a camera or microphone opens.
 * Whatever a connection sends has come by here.
 */
export class Gate {
  #lets: Readonly<Lets> = { audio: false, video: false };
  #rests = false;
  readonly #tracks = new Set<MediaStreamTrack>();
  readonly #followers = new Set<(lets: Readonly<Lets>) => void>();
  readonly #screens = new WeakSet<MediaStreamTrack>();

  get lets(): Readonly<Lets> {
    return this.#lets;
  }

  let(change: Partial<Lets>): void {
    this.#lets = { ...this.#lets, ...change };
    this.#tracks.forEach(this.#turn);
    for (const tell of this.#followers) tell(this.#lets);
  }

  /** For what listens beside the call. Tells it now, and after each change; answers a way to stop. */
  follow(tell: (lets: Readonly<Lets>) => void): () => void {
    this.#followers.add(tell);
    tell(this.#lets);
    return () => this.#followers.delete(tell);
  }

  /** Whoever has put the phone away is heard, and seen again when they are back. */
  rest(rests: boolean): void {
    this.#rests = rests;
    this.#tracks.forEach(this.#turn);
  }

  /** Before it is sent. */
  hold(track: MediaStreamTrack): void {
    if (this.#screens.has(track)) return;
    this.#tracks.add(track);
    this.#turn(track);
  }

  /** The phone itself has asked whether others may see its screen. */
  freeScreen(screen: MediaStreamTrack): void {
    this.#screens.add(screen);
  }

  /** In exchange for what the sender has sent. */
  async exchange(sender: RTCRtpSender, track: MediaStreamTrack | null): Promise<void> {
    if (track) this.hold(track);
    await sender.replaceTrack(track);
  }

  readonly #turn = (track: MediaStreamTrack): void => {
    track.enabled = track.kind === 'video' ? this.#lets.video && !this.#rests : this.#lets.audio;
  };
}
