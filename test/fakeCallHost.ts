import { vi } from 'vitest';
import type { CallHost } from '../src/calls/ofTwo/CallHost';
import type { Account, Connection } from '../src/nuvrartc/types';
import { fakeCall } from './fakeCall';

/** The app around a call, whose user looks at it: the server knows the phone, and nothing is open yet. */
export function fakeCallHost(state: Partial<CallHost['state']> = {}): CallHost {
  const account = { call: vi.fn(() => fakeCall({ state: 'progress' })) };
  return {
    state: {
      account: account as unknown as Account,
      connection: { state: 'ready' } as Connection,
      registrationState: 'registered',
      localMedia: null,
      iceServers: [],
      ...state,
    },
    deviceId: 'device',
    currentRoute: '/call',
    _idOnScreen: () => 'one',
    _isCallMuted: () => false,
    getEffectivePstnRules: () => ({ replacePlus: '00' }),
    hangupCall: vi.fn(),
    goBackToCall: vi.fn(),
    shouldAdvertiseZrtpCapability: () => false,
    getVideoEncoderTarget: () => ({ width: null, height: null, frameRate: null }),
    reapplyVideoEncoderParams: vi.fn(),
  };
}
