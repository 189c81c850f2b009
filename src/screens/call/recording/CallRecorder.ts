import { parseSpectrum } from './recordedSound';
import type { AnyCall, Participant } from '../../../nuvrartc/types';
import type { SpectrumRecord } from '../../../foundation/spectrumRecord';
import type { RecordedTrack } from '../../../platform/callRecorder';
import { phone } from '../../../platform/phone';
import { parseLevels } from './recordedSound';

export interface RecordingResult {
  path: string | null;
  peaks: { l: number[]; r: number[] } | null;
  spectrum?: SpectrumRecord | null;
  durationMs?: number;
}

interface TrackReference {
  pcId: number;
  trackId: string | null;
}

const NONE: TrackReference = { pcId: -1, trackId: null };

/** The first sound among what is sent, or received. Own tracks belong to no connection. */
function soundOf(ends: readonly { track: MediaStreamTrack | null }[]): TrackReference {
  const track = ends.map((end) => end.track).find((one) => one?.kind === 'audio' && one.id);
  if (!track) return NONE;
  const { pcId, remote } = track as MediaStreamTrack & { pcId?: unknown; remote?: boolean };
  return { pcId: remote && typeof pcId === 'number' ? pcId : -1, trackId: track.id };
}

/** Null for somebody who sends no sound yet. */
function soundOfParticipant(participant: Participant): RecordedTrack | null {
  const { pcId, trackId } = soundOf(participant._pc?.getReceivers() ?? []);
  return participant.id && trackId !== null ? { pcId, trackId, participantId: participant.id } : null;
}

/** Writes down what the phone's recorder answers: some give the path alone. */
function resultOf(answer: unknown): RecordingResult {
  if (typeof answer === 'string') return { path: answer, peaks: null };
  const { durationMs, path, peaks, spectrum } = Object(answer) as Record<string, unknown>;
  return {
    path: typeof path === 'string' ? path : null,
    peaks: parseLevels(peaks),
    spectrum: parseSpectrum(spectrum),
    durationMs: Number(durationMs) || 0,
  };
}

export const CallRecorder = {
  available: (): boolean => phone.callRecorder !== null,

  async start(call: AnyCall | null, path: string): Promise<unknown> {
    const { callRecorder } = phone;
    if (!callRecorder) return 'not_implemented';
    if (!call) throw new Error('CallRecorder.start: call is required');
    const own = soundOf(call._pc?.getSenders() ?? []);
    const other = soundOf(call._pc?.getReceivers() ?? []);
    if (own.trackId === null && other.trackId === null) throw new Error('CallRecorder.start: no audio tracks on call');
    return callRecorder.start(own.pcId, own.trackId, other.pcId, other.trackId, path);
  },

  async stop(): Promise<RecordingResult> {
    return phone.callRecorder ? resultOf(await phone.callRecorder.stop()) : { path: null, peaks: null };
  },

  conferenceAvailable: (): boolean => Boolean(phone.callRecorder?.startConference),

  async startConference(call: AnyCall | null, participants: readonly Participant[], path: string): Promise<unknown> {
    if (!phone.callRecorder?.startConference) return 'not_implemented';
    if (!call) throw new Error('CallRecorder.startConference: call is required');
    if (!path) throw new Error('CallRecorder.startConference: outputPath is required');
    const own = soundOf(call._pc?.getSenders() ?? []);
    const others = participants.flatMap((one) => soundOfParticipant(one) ?? []);
    return phone.callRecorder.startConference(own.pcId, own.trackId, others, path);
  },

  async addConferenceParticipant(participant: Participant): Promise<boolean> {
    const sound = soundOfParticipant(participant);
    if (!sound || !phone.callRecorder?.addConferenceRemote) return false;
    const { participantId, pcId, trackId } = sound;
    return phone.callRecorder.addConferenceRemote(pcId, trackId, participantId).then(Boolean, () => false);
  },

  async removeConferenceParticipant({ id }: Participant): Promise<boolean> {
    if (!id || !phone.callRecorder?.removeConferenceRemote) return false;
    return phone.callRecorder.removeConferenceRemote(id).then(Boolean, () => false);
  },

  async stopConference(): Promise<RecordingResult> {
    const answer = await phone.callRecorder?.stopConference?.();
    return answer === undefined ? { path: null, peaks: null } : resultOf(answer);
  },
};
