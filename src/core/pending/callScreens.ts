import type { Call, Message } from '../../nuvrartc/types';
import { answers, standIns } from './standIn';

/** Signals that peers send during a call. */
export const pendingCallScreens = standIns({
  dispatchIncomingZrtp: answers<(call: Call, message: Message) => void>(),
  _restoreEncryptionMode: answers<() => void>(),
  _clearZrtpRs1: answers<(address: string, deviceId: string | null) => void>(),
  _persistZrtpRs1: answers<(address: string, deviceId: string | null, secret: string, note: unknown) => void>(),
  _noteIncomingScreenShareRequest: answers<(sender: string, call: Call, body: unknown) => void>(),
  _noteIncomingConferenceRequest: answers<(sender: string, record: unknown) => void>(),
  _noteOutgoingConferenceRequest: answers<(peer: string, record: unknown) => void>(),
  _noteAcceptedConferenceRequest: answers<(sender: string, record: unknown) => void>(),
  _noteRejectedConferenceRequest: answers<(sender: string, record: unknown) => void>(),
});
