export interface ConferenceState {
  /** A conference without pictures is being joined: the home screen stays in view. */
  audioConfConnecting: boolean;
}

export const firstConferenceState = (): ConferenceState => ({ audioConfConnecting: false });
