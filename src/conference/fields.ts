import type { ConferenceCall } from '../nuvrartc/types';

export const conferenceOfAccount = () => ({
  /** Whose screen was drawn last. */
  _lastConferenceId: null as string | null,
  _cancelConnectingConference: undefined as (() => void) | undefined,
  /** The next room opens without a countdown: the user has agreed to it in a call just now. */
  pendingConferenceSkipCountdown: false,
  /** What its screens have noted goes on in the room's next conference. */
  _lostConference: null as ConferenceCall | null,
});
