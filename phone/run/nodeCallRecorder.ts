import type { NativeCallRecorder } from '../../src/platform/callRecorder';
import type { Files } from '../../src/platform/files';

/** For tests: a short file that holds no sound, with what belongs to it. */
export function nodeCallRecorder(files: Files): NativeCallRecorder {
  let path: string | null = null;
  let startedAt = 0;
  async function begin(file: string): Promise<boolean> {
    path = file;
    startedAt = Date.now();
    return true;
  }
  async function stop(): Promise<unknown> {
    const file = path;
    path = null;
    if (!file) return { path: null };
    await files.writeText(file, 'OggS');
    return { path: file, peaks: '{"l":[10,20],"r":[30,40]}', spectrum: null, durationMs: Date.now() - startedAt };
  }
  return {
    start: (_localPc, _localTrack, _remotePc, _remoteTrack, file) => begin(file),
    stop,
    startConference: (_pcId, _trackId, _others, file) => begin(file),
    addConferenceRemote: async () => path !== null,
    removeConferenceRemote: async () => path !== null,
    stopConference: stop,
  };
}
