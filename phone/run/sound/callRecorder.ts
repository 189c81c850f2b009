import type { NativeCallRecorder } from '../../../src/platform/callRecorder';
import type { Files } from '../../../src/platform/files';
import type { MediaEngine } from '../media/MediaEngine';
import { Bands, SAMPLE_RATE } from './bands';
import { type Encoding, encodeMp4, encodeOgg } from './encodings';
import { Loudness } from './Loudness';
import { SpectrumNotes } from './SpectrumNotes';

const PEAKS_EVERY_MS = 50;
const SPECTRUM_EVERY = 2; // readings of the peaks

/** The voices of one call, mixed. What is muted or has gone is silent. */
class Recording {
  private readonly context = new AudioContext({ sampleRate: SAMPLE_RATE });
  private readonly mix = new MediaStreamAudioDestinationNode(this.context, { channelCount: 1 });
  private readonly own = new Loudness(this.context);
  private readonly others = new Loudness(this.context);
  private readonly bands = new Bands(this.context);
  private readonly spectrum = new SpectrumNotes(this.bands);
  private readonly remotes = new Map<string, () => void>();
  private readonly reading: ReturnType<typeof setInterval>;
  private readonly encoding: Encoding;
  private readings = 0;

  constructor(readonly path: string) {
    for (const { node } of [this.own, this.others]) {
      node.connect(this.mix);
      node.connect(this.bands.node);
    }
    const [track] = this.mix.stream.getAudioTracks();
    this.encoding = path.endsWith('.ogg') ? encodeOgg(track!) : encodeMp4(track!);
    this.reading = setInterval(() => this.read(), PEAKS_EVERY_MS);
  }

  addOwn(track: MediaStreamTrack): void {
    new MediaStreamAudioSourceNode(this.context, { mediaStream: new MediaStream([track]) }).connect(this.own.node);
  }

  addRemote(id: string, track: MediaStreamTrack): void {
    this.removeRemote(id);
    const mediaStream = new MediaStream([track]);
    // Otherwise the browser gives silence: a received track sounds only where something plays it.
    const player = new Audio();
    Object.assign(player, { muted: true, srcObject: mediaStream });
    void player.play().catch(() => undefined);
    const source = new MediaStreamAudioSourceNode(this.context, { mediaStream });
    source.connect(this.others.node);
    this.remotes.set(id, () => {
      source.disconnect();
      player.srcObject = null;
    });
  }

  removeRemote(id: string): boolean {
    this.remotes.get(id)?.();
    return this.remotes.delete(id);
  }

  async finish(files: Files): Promise<object> {
    clearInterval(this.reading);
    // On a busy computer less is heard than the clock says.
    const durationMs = Math.round(1000 * this.context.currentTime);
    const file = await this.encoding(durationMs);
    await this.drop();
    await files.writeBytes(this.path, file);
    return {
      path: this.path,
      peaks: JSON.stringify({ l: this.own.peaks, r: this.others.peaks }),
      spectrum: JSON.stringify(this.spectrum),
      durationMs,
    };
  }

  async drop(): Promise<void> {
    clearInterval(this.reading);
    for (const id of this.remotes.keys()) this.removeRemote(id);
    if (this.context.state !== 'closed') await this.context.close();
  }

  private read(): void {
    this.own.read();
    this.others.read();
    this.readings += 1;
    if (this.readings % SPECTRUM_EVERY === 0) this.spectrum.read();
  }
}

/** Of the tracks that the run's media engine knows. */
export function callRecorder(media: MediaEngine, files: Files, over: AbortSignal): NativeCallRecorder {
  let recording: Recording | null = null;
  over.addEventListener('abort', () => void recording?.drop());
  const OTHER_SIDE = 'the other side';

  function begin(path: string, pcId: number, trackId: string | null): Recording {
    void recording?.drop();
    recording = new Recording(path);
    const own = trackId === null ? null : media.findTrack(pcId, trackId);
    if (own) recording.addOwn(own);
    return recording;
  }
  async function stop(): Promise<unknown> {
    const ended = recording;
    recording = null;
    return ended ? ended.finish(files) : { path: null };
  }
  return {
    async start(localPc, localTrack, remotePc, remoteTrack, path) {
      const remote = remoteTrack === null ? null : media.findTrack(remotePc, remoteTrack);
      const started = begin(path, localPc, localTrack);
      if (remote) started.addRemote(OTHER_SIDE, remote);
      return true;
    },
    stop,
    async startConference(pcId, trackId, others, path) {
      const started = begin(path, pcId, trackId);
      for (const { participantId, ...other } of others) {
        const track = media.findTrack(other.pcId, other.trackId);
        if (track) started.addRemote(participantId, track);
      }
      return true;
    },
    async addConferenceRemote(pcId, trackId, participantId) {
      const track = media.findTrack(pcId, trackId);
      if (track) recording?.addRemote(participantId, track);
      return track !== null && recording !== null;
    },
    removeConferenceRemote: async (participantId) => recording?.removeRemote(participantId) ?? false,
    stopConference: stop,
  };
}
