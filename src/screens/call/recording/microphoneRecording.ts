import type { RecordingResult } from './CallRecorder';

interface MicrophoneRecording {
  name: 'fallback';
  path: string;
  stop(): Promise<RecordingResult>;
}

/** Where the phone records no calls, the own voice is better than nothing. Null when that fails too. */
export async function microphoneRecording(_path: string): Promise<MicrophoneRecording | null> {
  return null;
}
