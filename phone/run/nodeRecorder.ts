import type { Files } from '../../src/platform/files';
import type { PlayingProgress, Recorder, RecordingProgress } from '../../src/platform/recorder';
import type { Timers } from '../../src/platform/timers';
import { Progress } from './progress';
import type { MediaEngine } from './media/MediaEngine';

const EVERY_MS = 50;
const HEAD = '\0\0\0\0ftypM4A ';

/** For tests: it writes short files that hold nothing but their length, and plays them by the clock. */
export function nodeRecorder(media: MediaEngine, files: Files, timers: Timers): Recorder {
  const recordings = new Progress<RecordingProgress>();
  const playings = new Progress<PlayingProgress>();
  let recording: { path: string; startedAt: number; track: MediaStreamTrack | undefined; end(): void } | null = null;
  let attempt = 0;
  let playing: { duration: number; position: number; isPaused: boolean } | null = null;
  let reporting: number | null = null;

  const lengthOf = async (path: string): Promise<number> => Number((await files.readText(path)).slice(HEAD.length));
  function stop(): void {
    timers.cancel(reporting);
    playing = null;
  }
  function tick(): void {
    if (!playing || playing.isPaused) return;
    playing.position = Math.min(playing.duration, playing.position + EVERY_MS);
    const { duration, position } = playing;
    playings.tell({ position, duration });
  }
  return {
    async record(path) {
      if (recording) throw new Error('The recorder is in use');
      attempt += 1;
      const mine = attempt;
      const [track] = (await media.getUserMedia({ audio: true })).getAudioTracks();
      if (mine !== attempt) {
        track?.stop();
        throw new Error('The recording was stopped before it began');
      }
      const startedAt = Date.now();
      const metering = timers.every(EVERY_MS, () =>
        recordings.tell({ level: track?.enabled ? -25 : -Infinity, position: Date.now() - startedAt }),
      );
      recording = {
        path,
        startedAt,
        track,
        end() {
          timers.cancel(metering);
          track?.stop();
        },
      };
    },
    onRecording: (listener) => recordings.add(listener),
    muteRecording(isMuted) {
      if (recording?.track) recording.track.enabled = !isMuted;
    },
    async stopRecording() {
      attempt += 1;
      const ended = recording;
      recording = null;
      if (!ended) throw new Error('Nothing is recorded');
      ended.end();
      await files.writeText(ended.path, `${HEAD}${(Date.now() - ended.startedAt) / 1000}`);
      return ended.path;
    },
    async play(path) {
      stop();
      playing = { duration: 1000 * (await lengthOf(path)), position: 0, isPaused: false };
      reporting = timers.every(EVERY_MS, tick);
    },
    onPlaying: (listener) => playings.add(listener),
    pause() {
      if (playing) playing.isPaused = true;
    },
    resume() {
      if (playing) playing.isPaused = false;
    },
    seek(ms) {
      if (playing) playing.position = ms;
    },
    stop,
    lengthOf,
  };
}
