/** A track of a call, as the phone's media engine numbers them. */
export interface RecordedTrack {
  pcId: number;
  trackId: string;
  participantId: string;
}

/** Mixes the voices of a call into a file. One recording at a time; a missing track is -1 and null. */
export interface NativeCallRecorder {
  /** Resolves with true once the recording runs. */
  start(
    localPc: number,
    localTrack: string | null,
    remotePc: number,
    remoteTrack: string | null,
    path: string,
  ): Promise<unknown>;
  /** Also after the tracks have ended. Answers {path, peaks, spectrum, durationMs}, the middle ones as JSON, or the bare path. */
  stop(): Promise<unknown>;
  startConference?(pcId: number, trackId: string | null, others: RecordedTrack[], path: string): Promise<unknown>;
  addConferenceRemote?(pcId: number, trackId: string, participantId: string): Promise<unknown>;
  removeConferenceRemote?(participantId: string): Promise<unknown>;
  stopConference?(): Promise<unknown>;
}
