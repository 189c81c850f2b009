import type { CallRecordingFile } from '../../../calls/history/savingRecordings';
import { timestampedLog } from '../../../foundation/log';
import type { Call } from '../../../nuvrartc/types';
import { phone } from '../../../platform/phone';
import { CallRecorder, type RecordingResult } from './CallRecorder';
import { microphoneRecording } from './microphoneRecording';

const ATTEMPTS = 10;
const BETWEEN_MS = 100;

/** Whose voice it is: by the end of the recording another call may have the screen. */
export interface RecordedParty {
  remoteUri: string;
  remoteDisplayName: string | null;
}

interface Backend {
  name: 'callrecorder' | 'fallback';
  path: string;
  stop(): Promise<RecordingResult>;
}

/** One recording of one call, from the first attempt until it lies in the chat. */
export class CallRecording {
  private backend: Backend | null = null;
  private startedAt = 0;
  private isOver = false;

  constructor(
    private readonly call: Call | null,
    private readonly party: RecordedParty,
    private readonly save: (recording: CallRecordingFile) => Promise<void>,
  ) {}

  /** False when nothing could be recorded, or it is over already. */
  async start(): Promise<boolean> {
    const now = Date.now();
    const { os } = phone.device;
    const place = `${phone.files.documents}/nuvra-call-recording-${now}`;
    const backend =
      (await this.recordCall(`${place}.${os === 'ios' ? 'm4a' : 'ogg'}`)) ??
      (this.isOver ? null : await microphoneRecording(`${place}.m4a`, this.call));
    if (!backend) return false;
    this.backend = backend;
    this.startedAt = Date.now();
    timestampedLog('[call] Call recording started:', backend.path.split('/').at(-1), `backend=${backend.name}`);
    if (this.isOver) await this.finish();
    return !this.isOver;
  }

  /** Also during the start, which then ends by itself. */
  async stop(): Promise<void> {
    if (this.isOver) return;
    this.isOver = true;
    await this.finish();
  }

  private async recordCall(path: string): Promise<Backend | null> {
    if (!CallRecorder.available() || !this.call) return null;
    for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
      if (this.isOver || this.call.state === 'terminated') {
        this.isOver = true;
        return null;
      }
      const answer = await CallRecorder.start(this.call, path).catch(() => null);
      if (answer && answer !== 'not_implemented') return { name: 'callrecorder', path, stop: CallRecorder.stop };
      await new Promise<void>((next) => phone.timers.after(BETWEEN_MS, next));
    }
    timestampedLog(
      `[call] CallRecorder unavailable after ${ATTEMPTS} attempts — falling back to AAC mic-only (peaks via metering)`,
    );
    return null;
  }

  private async finish(): Promise<void> {
    const { backend } = this;
    this.backend = null;
    if (!backend) return;
    const byTheClockMs = Date.now() - this.startedAt;
    const { durationMs, path, peaks, spectrum } = await backend.stop().catch((error: Error): RecordingResult => {
      console.log('Failed to stop call recording:', error.message);
      return { path: null, peaks: null };
    });
    // As long as it plays, where the phone tells that.
    const seconds = Math.floor((durationMs || byTheClockMs) / 1000);
    timestampedLog('[call] Call recording ended:', path, `duration ${seconds} s backend=${backend.name}`);
    await this.save({ ...this.party, filePath: path, durationSec: seconds, peaks, spectrum });
  }
}
