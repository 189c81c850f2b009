interface MemorySettings {
  deviceId?: string;
  facingMode?: 'user' | 'environment';
  width?: number;
  height?: number;
}

type TrackFace = Pick<MediaStreamTrack, 'id' | 'kind' | 'label' | 'enabled' | 'muted' | 'readyState' | 'contentHint'>;

/** Sound or a picture that nobody hears or sees. */
export class MemoryTrack extends EventTarget implements TrackFace {
  readonly id: string = crypto.randomUUID();
  enabled = true;
  muted = false;
  contentHint = '';
  readyState: MediaStreamTrackState = 'live';
  /** A camera may be open and give no pictures. */
  givesFrames = (): boolean => true;

  constructor(
    readonly kind: 'audio' | 'video',
    readonly label: string,
    private settings: MemorySettings = {},
  ) {
    super();
  }

  getSettings(): MemorySettings {
    return this.settings;
  }

  getConstraints(): MediaTrackConstraints {
    return {};
  }

  async applyConstraints(): Promise<void> {}

  _switchCamera(): void {
    this.settings = { ...this.settings, facingMode: this.settings.facingMode === 'user' ? 'environment' : 'user' };
    this.dispatchEvent(new Event('configurationchange'));
  }

  clone(): MemoryTrack {
    const copy = new MemoryTrack(this.kind, this.label, this.settings);
    copy.givesFrames = this.givesFrames;
    return copy;
  }

  stop(): void {
    this.readyState = 'ended';
  }

  /** By the other side, or by the phone: only then is it told. */
  end(): void {
    if (this.readyState === 'ended') return;
    this.readyState = 'ended';
    this.dispatchEvent(new Event('ended'));
  }

  mute(muted: boolean): void {
    if (muted === this.muted) return;
    this.muted = muted;
    this.dispatchEvent(new Event(muted ? 'mute' : 'unmute'));
  }
}

export class MemoryStream extends EventTarget {
  private readonly tracks: Set<MemoryTrack>;

  constructor(
    tracks: Iterable<MemoryTrack> = [],
    readonly id: string = crypto.randomUUID(),
  ) {
    super();
    this.tracks = new Set(tracks);
  }

  get active(): boolean {
    return this.getTracks().some((track) => track.readyState === 'live');
  }

  getTracks(): MemoryTrack[] {
    return [...this.tracks];
  }

  getAudioTracks(): MemoryTrack[] {
    return this.getTracks().filter(({ kind }) => kind === 'audio');
  }

  getVideoTracks(): MemoryTrack[] {
    return this.getTracks().filter(({ kind }) => kind === 'video');
  }

  addTrack(track: MemoryTrack): void {
    this.tracks.add(track);
  }

  removeTrack(track: MemoryTrack): void {
    this.tracks.delete(track);
  }
}
