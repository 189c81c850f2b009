import { randomUUID } from 'node:crypto';
import type { WirePerson } from '../../src/nuvrartc/wire';
import type { Timers } from '../Timers';
import type { Candidates, End, Headers, MediaCounts } from './End';

const RING_MS = 60_000;

/** What the history keeps of it. */
export interface PastCall {
  callId: string;
  caller: WirePerson;
  callee: string;
  /** Who has placed it and what was dialled, where the other side must not know the one, or the caller not who answers. */
  placedBy: string;
  dialled: string;
  hasVideo: boolean;
  startedAt: number;
  /** Null when nobody answered. */
  answeredAt: number | null;
  endedAt: number;
}

export interface EndedCall extends PastCall {
  steps: CallStep[];
  /** What the server itself heard and said, where it was the other side. */
  media: MediaCounts | null;
}

/** In the words of SIP. */
export interface CallStep {
  at: number;
  by: 'caller' | 'callee' | 'server';
  what: string;
  reason?: string;
}

export interface Offer {
  caller: WirePerson;
  callee: string;
  placedBy: string;
  dialled: string;
  sdp: string;
  headers: Headers;
}

/** Forks to whoever can answer for the callee, until one of them does; from then on it joins two ends. */
export class Call {
  /** The same for both sides. */
  readonly callId = randomUUID();
  /** What the callee's devices call it. */
  readonly calleesId = randomUUID();
  answeredBy: End | null = null;
  isOver = false;
  /** Whether anybody was there to answer. */
  hasRung = false;
  /** Phones that a push is waking, by device: they ring as soon as their app has registered. */
  readonly waking = new Set<string>();
  private readonly ringing = new Set<End>();
  private isAwaited = false;
  private readonly candidates = new Map<End, Candidates>();
  private readonly startedAt = Date.now();
  private answeredAt: number | null = null;
  private readonly steps: CallStep[] = [{ at: Date.now(), by: 'caller', what: 'INVITE' }];
  /** Set at once by whoever makes the call. */
  caller!: End;

  constructor(
    readonly offer: Offer,
    private readonly timers: Timers,
    private readonly ended: (call: EndedCall) => void,
  ) {}

  /** The caller has a link, and never learns whose. */
  get hidesCallee(): boolean {
    return this.offer.dialled !== this.offer.callee;
  }

  calleeFor(callee: WirePerson): WirePerson {
    return this.hidesCallee ? { uri: this.offer.dialled, display_name: '' } : callee;
  }

  get isRinging(): boolean {
    return !this.isOver && !this.answeredBy;
  }

  /** One of the two that the call is between now. */
  isEnd(end: End): boolean {
    return !this.isOver && (end === this.caller || end === this.answeredBy);
  }

  ringsAt(end: End): boolean {
    return this.ringing.has(end);
  }

  /** Rings at one more end. */
  ring(end: End): void {
    this.ringing.add(end);
    this.repeatOffer(end);
    if (this.hasRung) return;
    this.hasRung = true;
    this.waitForAnswer();
    this.step('callee', '180 Ringing');
    this.caller.change({ state: 'proceeding', code: 180 });
    this.caller.change({ state: 'ringing' });
  }

  /** Nobody is there yet, but somebody may come. */
  pushSent(): void {
    this.waitForAnswer();
    this.step('server', '110 Push Sent');
    this.caller.change({ state: 'proceeding', code: 110 });
  }

  repeatOffer(end: End): void {
    const { caller, sdp, headers } = this.offer;
    end.offer({ call_id: this.callId, sender: caller, sdp, headers });
  }

  /** False for whoever comes too late. */
  answer(end: End, sdp: string, headers: Headers): boolean {
    if (this.answeredBy === end) return true; // its first answer's confirmation was lost
    if (!this.isRinging || !this.ringing.delete(end)) return false;
    this.answeredBy = end;
    this.answeredAt = Date.now();
    this.step('callee', '200 OK');
    for (const other of this.ringing) other.change({ state: 'terminated', reason: '200 Answered elsewhere' });
    this.ringing.clear();
    this.caller.change({ state: 'accepted', sdp, headers });
    this.pass(this.caller, end);
    this.pass(end, this.caller);
    return true;
  }

  /** The end that speaks to `end`, once the call is answered. */
  otherSideOf(end: End): End | null {
    if (this.isOver || !this.answeredBy) return null;
    if (end === this.caller) return this.answeredBy;
    return end === this.answeredBy ? this.caller : null;
  }

  /** Before the answer there is nobody who could use them. */
  addCandidates(from: End, candidates: Candidates): void {
    const to = this.otherSideOf(from);
    if (to) to.addCandidates(candidates);
    else this.candidates.set(from, [...(this.candidates.get(from) ?? []), ...candidates]);
  }

  /** Somebody hangs up, refuses or gives up. */
  leave(end: End, reason = '486 Busy Here'): void {
    if (this.isOver) return;
    const other = this.otherSideOf(end);
    if (other) {
      this.step(end === this.caller ? 'caller' : 'callee', 'BYE');
      this.finish();
      other.change({ state: 'terminated', reason: '200 OK' });
    } else if (end === this.caller) {
      this.step('caller', 'CANCEL');
      this.cancel();
    } else if (this.ringing.delete(end) && this.ringing.size + this.waking.size === 0) this.giveUp(reason);
  }

  /** Nobody answers any more. The caller hears why; where it rang, it counts as missed. */
  giveUp(reason: string): void {
    if (!this.isRinging) return;
    const [, code = reason, words] = /^(\d{3}) (.+)$/.exec(reason) ?? [];
    this.step(code === '486' ? 'callee' : 'server', code, words);
    this.cancel();
    this.caller.change({ state: 'terminated', reason });
  }

  /** An end that was lost and doesn't come back. */
  lose(end: End): void {
    if (this.isOver) return;
    const other = this.otherSideOf(end);
    if (other || end === this.caller) end.change({ state: 'terminated', reason: '408 Request Timeout' });
    this.leave(end, '480 Temporarily Unavailable');
  }

  private step(by: CallStep['by'], what: string, reason?: string): void {
    this.steps.push({ at: Date.now(), by, what, ...(reason && { reason }) });
  }

  private waitForAnswer(): void {
    if (this.isAwaited) return;
    this.isAwaited = true;
    this.timers.later(RING_MS, () => this.giveUp('408 Request Timeout'));
  }

  private cancel(): void {
    const ringing = [...this.ringing];
    this.finish();
    for (const end of ringing) end.change({ state: 'terminated' });
  }

  private finish(): void {
    this.isOver = true;
    this.ringing.clear();
    const { caller, callee, placedBy, dialled, sdp } = this.offer;
    const { callId, startedAt, answeredAt } = this;
    this.ended({
      callId,
      caller,
      callee,
      placedBy,
      dialled,
      hasVideo: offersVideo(sdp),
      startedAt,
      answeredAt,
      endedAt: Date.now(),
      steps: this.steps,
      media: this.answeredBy?.counts?.() ?? null,
    });
  }

  private pass(from: End, to: End): void {
    const candidates = this.candidates.get(from);
    if (candidates?.length) to.addCandidates(candidates);
  }
}

export const offersVideo = (sdp: string): boolean => /^m=video [1-9]/m.test(sdp);
