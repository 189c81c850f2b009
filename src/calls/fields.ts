import type { Call } from '../nuvrartc/types';

export const callsFields = () => ({
  handledCalls: new Set<string>(),
  timeoutIncomingTimer: null as number | null,
  conferenceEndedTimer: null as number | null,
  goToReadyTimer: null as number | null,
  outgoingMedia: null as Record<string, unknown> | null,
  participantsToInvite: [] as string[],
  ringbackActive: false,
  /** As the server told it last; null until the account's row has been read. */
  _serverCallHistoryCache: null as string | null,
  _pendingHeadsetRedial: false,
  _terminatedCalls: new Map<string, unknown>(),
  _revivableIncomingCalls: new Map<string, Call>(),
});
