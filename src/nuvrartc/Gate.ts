/** What the user lets others hear and see. */
export interface Lets {
  audio: boolean;
  video: boolean;
}

/** Decides what leaves the phone in one call: nothing until its user says so, however late a camera or microphone opens. */
export class Gate {
  #lets: Readonly<Lets> = { audio: false, video: false };
  #rests = false;
  readonly #tracks = new Set<MediaStreamTrack>();

  get lets(): Readonly<Lets> {
    return this.#lets;
  }

  let(change: Partial<Lets>): void {
    this.#lets = { ...this.#lets, ...change };
    this.#tracks.forEach(this.#turn);
  }

  /** Whoever has put the phone away is heard, and seen again when they are back. */
  rest(rests: boolean): void {
    this.#rests = rests;
    this.#tracks.forEach(this.#turn);
  }

  /** Before it is sent. */
  hold(track: MediaStreamTrack): void {
    this.#tracks.add(track);
    this.#turn(track);
  }

  /** The phone itself has asked whether others may see its screen. */
  freeScreen(screen: MediaStreamTrack): void {
    this.#tracks.delete(screen);
    screen.enabled = true;
  }

  readonly #turn = (track: MediaStreamTrack): void => {
    track.enabled = track.kind === 'video' ? this.#lets.video && !this.#rests : this.#lets.audio;
  };
}
