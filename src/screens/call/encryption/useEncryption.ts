import { useEffect, useEffectEvent, useReducer, useRef, useState } from 'react';
import { timestampedLog } from '../../../foundation/log';
import type { ZrtpSession } from '../../../media_security/ZrtpSession';
import type { Call } from '../../../nuvrartc/types';
import { phone } from '../../../platform/phone';
import type { CallScreenProps } from '../CallScreenProps';
import { type VerificationStatus, verificationStatus } from './verificationStatus';

export interface EncryptionView {
  agreement: ZrtpSession | null;
  /** What arrives is opened with keys that only both phones have. */
  isSealed: boolean;
  status: VerificationStatus | null;
  mediaStuck: boolean;
  open: 'comparison' | 'alarm' | null;
  compare(): void;
  close(): void;
  confirm(): void;
  reset(): void;
  /** The user has read that the other side may be somebody else. */
  acknowledge(): void;
  endCall(): void;
  /** The user insists on keys, and there are none. */
  hasFailed: boolean;
  goOnUnsealed(): void;
}

interface Wishes {
  /** Warns by itself when the other phone is not the known one. */
  raisesAlarm: boolean;
}

/** How the call is sealed, and what the user makes of it. */
export function useEncryption(screen: CallScreenProps, { raisesAlarm }: Wishes): EncryptionView {
  const { call, callContact, getZrtpSession, markZrtpVerified, remoteUri, resetContactZrtp } = screen;
  const [, drawAgain] = useReducer((news: number) => news + 1, 0);
  const [isComparing, setComparing] = useState(false);
  const [isAlarmed, setAlarmed] = useState(false);
  const hasUpgraded = useRef(false);

  const agreement = call?.state === 'terminated' ? null : getZrtpSession(call);
  const isSealed = agreement?.state === 'key-active';
  if (isComparing && !agreement) setComparing(false);
  if (isAlarmed && !agreement) setAlarmed(false);
  const note = (...values: unknown[]): void =>
    timestampedLog(`[call] [zrtp] call_id=${call?._callId ?? '?'}`, ...values);

  /** Whom the user has compared signs with earlier is known by a secret from the next call on. */
  const upgrade = (session: ZrtpSession): void => {
    if (hasUpgraded.current || session.continuityState === 'verified') return;
    hasUpgraded.current = true;
    note('auto-upgraded legacy verification to v2 rs1 continuity (was=', session.continuityState, ')');
    session.confirmSasAndSeedRs1();
  };
  const look = useEffectEvent(() => {
    drawAgain();
    const session = getZrtpSession(call);
    const status = verificationStatus(session, callContact);
    if (status === 'verified') upgrade(session!);
    if (status !== 'mismatch' || !raisesAlarm) return;
    note('SAS mismatch detected — opening alarm modal');
    setAlarmed(true);
  });
  useEffect(() => {
    if (!call) return;
    const first = phone.timers.after(0, look); // it may have been sealed while the user was in the chat
    const stop = follow(call, look, drawAgain);
    return () => {
      phone.timers.cancel(first);
      stop();
    };
  }, [call]);

  return {
    agreement,
    isSealed,
    status: verificationStatus(agreement, callContact),
    mediaStuck: agreement?.mediaStuck ?? false,
    // Whoever is reading the signs aloud goes on with that once the alarm is answered.
    open: isAlarmed ? 'alarm' : isComparing ? 'comparison' : null,
    compare: () => isSealed && setComparing(true),
    close: () => setComparing(false),
    confirm() {
      setComparing(false);
      if (!agreement?.sas) return;
      agreement.confirmSasAndSeedRs1();
      const { provenKey, sas } = agreement;
      if (remoteUri) void markZrtpVerified(remoteUri, sas.chars, sas.emojis, provenKey);
    },
    reset() {
      setComparing(false);
      agreement?.forgetVerification();
      hasUpgraded.current = false;
      if (remoteUri) void resetContactZrtp(remoteUri);
    },
    acknowledge() {
      setAlarmed(false);
      agreement?.clearRs1();
    },
    endCall() {
      setAlarmed(false);
      call?.terminate();
    },
    hasFailed: screen.lacksKeys,
    goOnUnsealed: screen.goOnWithoutKeys,
  };
}

function follow(call: Call, look: () => void, drawAgain: () => void): () => void {
  call.on('zrtpStateChanged', look);
  const news = ['zrtpMediaStuckChanged', 'zrtpStrictH264VideoDrop', 'stateChanged'] as const;
  for (const event of news) call.on(event, drawAgain);
  return () => {
    call.off('zrtpStateChanged', look);
    for (const event of news) call.off(event, drawAgain);
  };
}
