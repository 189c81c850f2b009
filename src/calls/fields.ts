import type { ConferenceOptions } from './outgoingMedia';

export const callsFields = () => ({
  handledCalls: new Set<string>(),
  timeoutIncomingTimer: null as number | null,
  conferenceEndedTimer: null as number | null,
  goToReadyTimer: null as number | null,
  /** With what the last call, or conference, was started. */
  outgoingMedia: null as ConferenceOptions | null,
  participantsToInvite: [] as string[],
  ringbackActive: false,
  /** As the server told it last; null until the account's row has been read. */
  _serverCallHistoryCache: null as string | null,
  _pendingHeadsetRedial: false,
  _terminatedCalls: new Map<string, unknown>(),
  /** Calls that rang when the connection was lost: the server offers them again. */
  _revivableIncomingCalls: new Map<string, { caller: string; timer: number }>(),
});
