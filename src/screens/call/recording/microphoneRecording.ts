import type { Call } from '../../../nuvrartc/types';
import { phone } from '../../../platform/phone';
import { type LevelSample, loudness, memoPeaks } from '../../chat/audio/memoPeaks';
import type { RecordingResult } from './CallRecorder';

interface MicrophoneRecording {
  name: 'fallback';
  path: string;
  stop(): Promise<RecordingResult>;
}

/**
 * Where the phone records no calls, the own voice is better than nothing, as far as the call hears it. Null when that fails
 * too.
 */
export async function microphoneRecording(path: string, call: Call | null): Promise<MicrophoneRecording | null> {
  const samples: LevelSample[] = [];
  const listening = phone.recorder.onRecording(({ level }) =>
    samples.push({ t: Date.now(), v: Math.round(255 * loudness(level)) }),
  );
  try {
    await phone.recorder.record(path);
  } catch (error) {
    listening.remove();
    console.log('[call] the microphone could not be recorded:', (error as Error).message);
    return null;
  }
  const startedAt = Date.now();
  const stopMuting = call?.gate.follow(({ audio }) => phone.recorder.muteRecording(!audio));
  return {
    name: 'fallback',
    path,
    async stop() {
      const durationMs = Date.now() - startedAt;
      listening.remove();
      stopMuting?.();
      const file = await phone.recorder.stopRecording();
      return { path: file, peaks: { l: memoPeaks(samples, startedAt, durationMs), r: [] }, durationMs };
    },
  };
}
