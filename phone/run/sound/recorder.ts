import type { Files } from '../../../src/platform/files';
import type { PlayingProgress, Recorder, RecordingProgress } from '../../../src/platform/recorder';
import type { Timers } from '../../../src/platform/timers';
import { Progress } from '../progress';
import type { MediaEngine } from '../media/MediaEngine';
import { encodeMp4 } from './encodings';

const EVERY_MS = 50;
const SILENCE = -160;

interface Recording {
  path: string;
  track: MediaStreamTrack;
  encoding: ReturnType<typeof encodeMp4>;
  /** Gives the microphone back. */
  end(): void;
}

/** The loudest moment since the last reading, in decibels below full scale. */
function levelMeter(track: MediaStreamTrack): { read(): number; end(): void } {
  const context = new AudioContext();
  const node = new AnalyserNode(context, { fftSize: 4096 });
  const samples = new Float32Array(node.fftSize);
  new MediaStreamAudioSourceNode(context, { mediaStream: new MediaStream([track]) }).connect(node);
  return {
    read() {
      node.getFloatTimeDomainData(samples);
      const peak = samples.reduce((loudest, sample) => Math.max(loudest, Math.abs(sample)), 0);
      return peak > 0 ? 20 * Math.log10(peak) : SILENCE;
    },
    end: () => void context.close(),
  };
}

/** With the microphone of the run's media engine, so that permission and light hold. */
export function recorder(media: MediaEngine, files: Files, timers: Timers, over: AbortSignal): Recorder {
  const recordings = new Progress<RecordingProgress>();
  const playings = new Progress<PlayingProgress>();
  let recording: Recording | null = null;
  /** A microphone that opens after it was stopped closes at once. */
  let attempt = 0;
  let player: HTMLAudioElement | null = null;
  let reporting: number | null = null;

  function report(): void {
    const { currentTime = 0, duration = Number.NaN, ended = false } = player ?? {};
    if (!Number.isFinite(duration)) return;
    playings.tell({ position: 1000 * (ended ? duration : currentTime), duration: 1000 * duration });
  }
  function stop(): void {
    timers.cancel(reporting);
    player?.pause();
    player?.removeAttribute('src');
    player = null;
  }
  over.addEventListener('abort', () => {
    attempt += 1;
    recording?.end();
    stop();
  });

  return {
    async record(path) {
      if (recording) throw new Error('The recorder is in use');
      attempt += 1;
      const mine = attempt;
      const [track] = (await media.getUserMedia({ audio: true })).getAudioTracks();
      if (!track || mine !== attempt) {
        track?.stop();
        throw new Error('The recording was stopped before it began');
      }
      const startedAt = Date.now();
      const meter = levelMeter(track);
      const metering = timers.every(EVERY_MS, () =>
        recordings.tell({ level: meter.read(), position: Date.now() - startedAt }),
      );
      const end = (): void => {
        timers.cancel(metering);
        meter.end();
        track.stop();
      };
      recording = { path, track, encoding: encodeMp4(track), end };
    },
    onRecording: (listener) => recordings.add(listener),
    muteRecording(isMuted) {
      if (recording) recording.track.enabled = !isMuted;
    },
    async stopRecording() {
      attempt += 1;
      const ended = recording;
      recording = null;
      if (!ended) throw new Error('Nothing is recorded');
      try {
        await files.writeBytes(ended.path, await ended.encoding());
      } finally {
        ended.end();
      }
      return ended.path;
    },

    async play(path) {
      stop();
      const started = new Audio();
      player = started;
      started.src = await files.viewUrl(path);
      if (player !== started) return;
      await started.play();
      if (player === started) reporting = timers.every(EVERY_MS, report);
    },
    onPlaying: (listener) => playings.add(listener),
    pause: () => player?.pause(),
    resume: () => void player?.play().catch((error: Error) => console.warn('The sound does not go on:', error)),
    seek(ms) {
      if (player) player.currentTime = ms / 1000;
    },
    stop,

    async lengthOf(path) {
      const view = new Audio();
      view.preload = 'metadata';
      const known = new Promise<void>((ready, failed) => {
        view.onloadedmetadata = () => ready();
        view.onerror = () => failed(new Error(view.error?.message || 'This sound does not play here'));
      });
      view.src = await files.viewUrl(path);
      await known;
      return Number.isFinite(view.duration) ? view.duration : 0;
    },
  };
}
