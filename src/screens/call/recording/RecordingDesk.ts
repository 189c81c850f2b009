import { callRecordingDisclaimer } from '../../../core/ui/disclaimers';
import { timestampedLog } from '../../../foundation/log';
import type { CallState } from '../../../nuvrartc/types';
import type { CallScreenProps } from '../CallScreenProps';
import { CallRecording } from './callRecording';

const talking = new Set<CallState | null>(['established', 'accepted', 'early-media']);
const answered = new Set<CallState | null>(['established', 'accepted']);

export interface RecordingView {
  /** "armed": it begins with the talk. */
  phase: 'idle' | 'armed' | 'recording';
  /** The user has never agreed to what recording can mean. */
  question: 'autostart' | 'manual' | null;
}

export interface RecordingFacts extends CallScreenProps {
  state: CallState | null;
  cancelCountdown(): void;
}

/** Decides what of a call is recorded: by itself when the user wants that for all calls or this contact, and by hand. */
export class RecordingDesk {
  view: RecordingView = { phase: 'idle', question: null };
  private facts: RecordingFacts | null = null;
  private recording: CallRecording | null = null;
  /** As it was heard last: the record of a contact changes in its place. */
  private isWanted = false;
  private readonly listeners = new Set<() => void>();

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };
  readonly read = (): RecordingView => this.view;

  follow(facts: RecordingFacts): void {
    const before = this.facts;
    const wasWanted = this.isWanted;
    this.facts = facts;
    this.isWanted = isWanted(facts);
    if (before?.callUUID !== facts.callUUID || wasWanted !== this.isWanted) this.begin(facts);
    // The call is often there before it is known whose it is.
    if (wasWanted && !this.isWanted) this.stop();
    const { state } = facts;
    if (this.view.phase === 'armed' && answered.has(state)) {
      timestampedLog(`[call] call ${state} with armed recorder — starting recording now`);
      void this.start();
    } else if (state === 'terminated' && before?.state !== 'terminated') {
      if (this.recording) {
        timestampedLog('[call] auto-stopping recording — call terminated');
        if (facts.call && !this.isWanted) facts.recordingAnswers.set(facts.call.id, 'cut off');
      }
      this.stop();
    }
  }

  /** Also while no screen follows: the call itself tells how it goes on. */
  hear(news: Pick<RecordingFacts, 'call' | 'state'>): void {
    if (this.facts) this.follow({ ...this.facts, ...news });
  }

  /** Whoever turns automatic recording off, for all or for this contact, is not recorded in this call either. */
  hearWish(wish: Partial<Pick<RecordingFacts, 'callContact' | 'recordsCalls'>>): void {
    if (!this.facts || !this.isWanted) return;
    this.facts = { ...this.facts, ...wish };
    this.isWanted = isWanted(this.facts);
    if (!this.isWanted) this.stop();
  }

  stop(): void {
    void this.recording?.stop();
    this.recording = null;
    this.show({ phase: 'idle', ...(this.view.question === 'manual' && { question: null }) });
  }

  readonly toggle = (): void => {
    if (this.view.phase === 'recording') {
      timestampedLog('[call] user tapped record pill — stop');
      this.stop();
    } else if (callRecordingDisclaimer.readAcknowledged()) this.byHand();
    else {
      timestampedLog('[call] manual record requested but disclosure not acknowledged —', 'showing disclosure modal');
      return this.show({ question: 'manual' });
    }
    // Whoever stops it is not recorded again after a look at the picture, or when a lost call goes on.
    const { callUUID, recordingAnswers } = this.facts ?? {};
    if (callUUID) recordingAnswers?.set(callUUID, this.view.phase === 'idle' ? 'declined' : 'agreed');
  };

  readonly agree = (): void => {
    void callRecordingDisclaimer.setAcknowledged().catch(() => undefined);
    const asked = this.answer('agreed');
    if (this.facts?.state === 'terminated') return;
    if (asked === 'manual') return this.byHand();
    this.armOrStart();
    this.placeCall();
  };

  readonly decline = (): void => {
    if (this.answer('declined') !== 'autostart' || this.facts?.state === 'terminated') return;
    timestampedLog('[call] disclosure declined for autostart —', 'proceeding with call WITHOUT recording');
    this.placeCall();
  };

  private begin(facts: RecordingFacts): void {
    const { callUUID, recordingAnswers, state } = facts;
    if (this.view.phase !== 'idle' || state === 'terminated' || !callUUID) return;
    const answer = recordingAnswers.get(callUUID);
    if (answer === 'cut off') recordingAnswers.delete(callUUID);
    else if (!this.isWanted || answer === 'declined') return;
    if (callRecordingDisclaimer.readAcknowledged()) return this.armOrStart();
    timestampedLog(
      '[call] auto-record requested but disclosure not acknowledged —',
      'pausing auto-start countdown and showing disclosure modal',
    );
    facts.cancelCountdown();
    this.show({ question: 'autostart' });
  }

  private armOrStart(): void {
    if (this.view.phase !== 'idle' || !this.facts) return;
    const source = this.facts.callContact?.localProperties?.enableAudioRecording === undefined ? 'device' : 'contact';
    if (talking.has(this.facts.state)) {
      timestampedLog(`[call] auto-record on, call already active — starting recording now (source=${source})`);
      void this.start();
    } else {
      timestampedLog(`[call] auto-record on — arming recorder for auto-start on connect (source=${source})`);
      this.show({ phase: 'armed' });
    }
  }

  private byHand(): void {
    const state = this.facts?.state ?? null;
    const isArmed = this.view.phase === 'armed';
    if (talking.has(state)) {
      timestampedLog(`[call] user tapped record pill — start (call state=${state})`);
      return void this.start();
    }
    const next = isArmed ? 'cancelling armed state' : 'arming for auto-start';
    timestampedLog('[call] user tapped record pill — pre-call,', next);
    this.show({ phase: isArmed ? 'idle' : 'armed' });
  }

  private async start(): Promise<void> {
    if (this.recording || !this.facts) return;
    const { call, remoteDisplayName, remoteUri, saveCallRecording } = this.facts;
    const mine = new CallRecording(call, { remoteUri, remoteDisplayName }, saveCallRecording);
    this.recording = mine;
    this.show({ phase: 'recording' });
    const isRunning = await mine.start().catch((error: Error) => {
      console.log('Failed to start call recording:', error.message);
      return false;
    });
    if (!isRunning && this.recording === mine) this.stop();
  }

  /** It counts for the call, whichever screen that has next. */
  private answer(given: 'agreed' | 'declined'): RecordingView['question'] {
    const { question } = this.view;
    const { callUUID, recordingAnswers } = this.facts ?? {};
    if (callUUID && question === 'autostart') recordingAnswers?.set(callUUID, given);
    this.show({ question: null });
    return question;
  }

  private placeCall(): void {
    this.facts?.cancelCountdown();
    if (this.facts?.awaitingUserCallStart) this.facts.confirmStartCall();
  }

  private show(change: Partial<RecordingView>): void {
    this.view = { ...this.view, ...change };
    for (const listener of this.listeners) listener();
  }
}

const isWanted = ({ callContact, recordsCalls }: RecordingFacts): boolean =>
  callContact?.localProperties?.enableAudioRecording ?? recordsCalls;
