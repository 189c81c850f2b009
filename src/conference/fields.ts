import type { RoomVisit } from './visit/RoomVisit';

export const conferenceOfAccount = () => ({
  /** Whose screen was drawn last. */
  _lastConferenceId: null as string | null,
  _cancelConnectingConference: undefined as (() => void) | undefined,
  /** The next room opens without a countdown: the user has agreed to it in a call just now. */
  pendingConferenceSkipCountdown: false,
  /** Of the room where the user is, or was last. */
  _visit: null as RoomVisit | null,
  /** Goes on in the room's next conference. */
  _lostVisit: null as RoomVisit | null,
});
