import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { callRecordingDisclaimer } from '../../../core/ui/disclaimers';
import { timestampedLog } from '../../../foundation/log';
import type { CallState } from '../../../nuvrartc/types';
import type { CallScreenProps } from '../CallScreenProps';
import type { StartCountdown } from '../useStartCountdown';
import { CallRecording } from './callRecording';

export interface RecordingControl {
  /** "armed": it begins with the talk. */
  phase: 'idle' | 'armed' | 'recording';
  toggle(): void;
  /** The user has never agreed to what recording can mean. */
  asksForConsent: boolean;
  agree(): void;
  decline(): void;
}

const talking = new Set<CallState | null>(['established', 'accepted', 'early-media']);
const answered = new Set<CallState | null>(['established', 'accepted']);

/** Records by itself when the user wants that for all calls or for this contact, and by hand. */
export function useCallRecording(
  props: CallScreenProps,
  state: CallState | null,
  countdown: Pick<StartCountdown, 'cancel'>,
): RecordingControl {
  const { call, callContact, callUUID, recordsCalls, recordingAnswers } = props;
  const [phase, setPhase] = useState<RecordingControl['phase']>('idle');
  const [question, setQuestion] = useState<'autostart' | 'manual' | null>(null);
  const recording = useRef<CallRecording | null>(null);
  const ofContact = callContact?.localProperties?.enableAudioRecording;
  const isWanted = ofContact ?? recordsCalls;
  const source = ofContact === undefined ? 'device' : 'contact';

  const start = async (): Promise<void> => {
    if (recording.current) return;
    const { remoteDisplayName, remoteUri, saveCallRecording } = props;
    const mine = new CallRecording(call, { remoteUri, remoteDisplayName }, saveCallRecording);
    recording.current = mine;
    setPhase('recording');
    const isRunning = await mine.start().catch((error: Error) => {
      console.log('Failed to start call recording:', error.message);
      return false;
    });
    if (isRunning || recording.current !== mine) return;
    recording.current = null;
    setPhase('idle');
  };
  const stop = (): void => {
    void recording.current?.stop();
    recording.current = null;
    setPhase('idle');
  };
  const armOrStart = (): void => {
    if (phase !== 'idle') return;
    const isTalking = talking.has(state);
    timestampedLog(
      isTalking
        ? `[call] auto-record on, call already active — starting recording now (source=${source})`
        : `[call] auto-record on — arming recorder for auto-start on connect (source=${source})`,
    );
    if (isTalking) void start();
    else setPhase('armed');
  };

  const begin = useEffectEvent(() => {
    if (!isWanted || phase !== 'idle' || state === 'terminated' || !callUUID) return;
    if (recordingAnswers.get(callUUID) === 'declined') return;
    if (callRecordingDisclaimer.readAcknowledged()) return armOrStart();
    timestampedLog(
      '[call] auto-record requested but disclosure not acknowledged —',
      'pausing auto-start countdown and showing disclosure modal',
    );
    countdown.cancel();
    setQuestion('autostart');
  });
  useEffect(() => begin(), [callUUID, isWanted]);

  const follow = useEffectEvent(() => {
    if (phase === 'armed' && answered.has(state)) {
      timestampedLog(`[call] call ${state} with armed recorder — starting recording now`);
      void start();
    } else if (state === 'terminated') {
      if (recording.current) timestampedLog('[call] auto-stopping recording — call terminated');
      stop();
      if (question === 'manual') setQuestion(null);
    }
  });
  useEffect(() => follow(), [state, phase]);
  useEffect(() => () => void recording.current?.stop(), []);

  const byHand = (): void => {
    const isTalking = talking.has(state);
    const next = phase === 'armed' ? 'cancelling armed state' : 'arming for auto-start';
    timestampedLog('[call] user tapped record pill —', isTalking ? `start (call state=${state})` : `pre-call, ${next}`);
    if (isTalking) void start();
    else setPhase(phase === 'armed' ? 'idle' : 'armed');
  };
  /** An answer counts for the call, whichever screen it has next. */
  const answer = (given: 'agreed' | 'declined'): void => {
    if (callUUID && question === 'autostart') recordingAnswers.set(callUUID, given);
    setQuestion(null);
  };
  const placeCall = (): void => {
    countdown.cancel();
    if (props.awaitingUserCallStart) props.confirmStartCall();
  };

  return {
    phase,
    asksForConsent: question !== null,
    toggle() {
      if (phase === 'recording') {
        timestampedLog('[call] user tapped record pill — stop');
        stop();
      } else if (callRecordingDisclaimer.readAcknowledged()) byHand();
      else {
        timestampedLog('[call] manual record requested but disclosure not acknowledged —', 'showing disclosure modal');
        setQuestion('manual');
      }
    },
    agree() {
      void callRecordingDisclaimer.setAcknowledged().catch(() => undefined);
      const asked = question;
      answer('agreed');
      if (state === 'terminated') return;
      if (asked === 'manual') return byHand();
      armOrStart();
      placeCall();
    },
    decline() {
      const asked = question;
      answer('declined');
      if (asked !== 'autostart' || state === 'terminated') return;
      timestampedLog('[call] disclosure declined for autostart —', 'proceeding with call WITHOUT recording');
      placeCall();
    },
  };
}
