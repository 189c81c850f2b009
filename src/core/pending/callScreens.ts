import type { Contact } from '../../contacts/contact';
import type { AccountKeys } from '../../keys/state';
import type { Account, Call, Header } from '../../nuvrartc/types';
import { answers, standIns } from './standIn';

type ClearSecret = (address: string, deviceId: string | null) => void;
type KeepSecret = (address: string, deviceId: string | null, secret: string, note: unknown) => void;

/** The screens of calls, and the signals that peers send during one. */
export const pendingCallScreens = standIns({
  /** Whether the other side is told that this phone can agree on keys. */
  shouldAdvertiseZrtpCapability: answers<() => boolean>(false),
  peerSupportsZrtpFromHeaders: answers<(headers: Header[]) => { version: number; suites: string[] } | null>(null),
  startZrtpForCall:
    answers<(call: Call, account: Account | null, contact: Contact | null, keys: AccountKeys | null) => void>(),
  stopZrtpForCall: answers<(call: Call) => void>(),
  getVideoEncoderTarget: answers<() => { width: number | null; height: number | null; frameRate: number | null }>({
    width: null,
    height: null,
    frameRate: null,
  }),
  dispatchIncomingZrtp:
    answers<
      (call: Call, account: Account | null, contact: Contact | null, keys: AccountKeys | null, body: string) => void
    >(),
  registerZrtpRs1Handlers: answers<(keep: KeepSecret, clear: ClearSecret) => void>(),
  setLocalDeviceId: answers<(deviceId: string) => void>(),
  _restoreEncryptionMode: answers<() => void>(),
  setEncryptionMode: answers<(mode: string) => void>(),
  /** The user's video profile holds in conferences too. */
  applyVideoEncoderParamsToPc: answers<(connection: RTCPeerConnection, label: string) => void>(),
  setVideoMaxBitrateKbps: answers<(kbps: number) => void>(),
  setVideoEncoderTarget: answers<(width: number, height: number, frameRate: number) => void>(),
  reapplyVideoEncoderParams: answers<(call: Call) => void>(),
  _clearZrtpRs1: answers<ClearSecret>(),
  _persistZrtpRs1: answers<KeepSecret>(),
});
