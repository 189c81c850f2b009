/** All of it is the account's. */
export interface ConferenceState {
  /** A conference without pictures is being joined: the home screen stays in view. */
  audioConfConnecting: boolean;
}

export const conferenceStateOfAccount = (): ConferenceState => ({ audioConfConnecting: false });
