import type { ReactNode } from 'react';
import type { Call, Message } from '../../nuvrartc/types';
import { answers, standIns } from './standIn';

type ClearSecret = (address: string, deviceId: string | null) => void;
type KeepSecret = (address: string, deviceId: string | null, secret: string, note: unknown) => void;

/** The screens of calls, and the signals that peers send during one. */
export const pendingCallScreens = standIns({
  dispatchIncomingZrtp: answers<(call: Call, message: Message) => void>(),
  call: answers<() => ReactNode>(null),
  conference: answers<() => ReactNode>(null),
  preview: answers<() => ReactNode>(null),
  registerZrtpRs1Handlers: answers<(keep: KeepSecret, clear: ClearSecret) => void>(),
  setLocalDeviceId: answers<(deviceId: string) => void>(),
  _restoreEncryptionMode: answers<() => void>(),
  _clearZrtpRs1: answers<ClearSecret>(),
  _persistZrtpRs1: answers<KeepSecret>(),
  _noteIncomingScreenShareRequest: answers<(sender: string, call: Call, body: unknown) => void>(),
  _noteIncomingConferenceRequest: answers<(sender: string, record: unknown) => void>(),
  _noteOutgoingConferenceRequest: answers<(peer: string, record: unknown) => void>(),
  _noteAcceptedConferenceRequest: answers<(sender: string, record: unknown) => void>(),
  _noteRejectedConferenceRequest: answers<(sender: string, record: unknown) => void>(),
});
