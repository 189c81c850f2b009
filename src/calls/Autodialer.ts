import { timestampedLog } from '../foundation/log';
import type { AnyCall } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import type { OutgoingCallOptions } from './outgoingMedia';

/** The longest wait for a sign of a call that was placed, or hung up. */
export const AUTODIALER_STALL_MS = 60_000;
const REDIAL_S = 10;

export interface AutodialerOptions {
  redialSeconds?: number | string | undefined;
  hangupSeconds?: number | string | undefined;
  audio?: boolean | undefined;
  video?: boolean | undefined;
}

export interface AutodialerPlan {
  redialSeconds: number;
  /** 0: the other side hangs up. */
  hangupSeconds: number;
  audio: boolean;
  video: boolean;
}

export function autodialerPlan(options: AutodialerOptions): AutodialerPlan {
  const { audio = true, hangupSeconds, redialSeconds, video = true } = options;
  return {
    redialSeconds: Math.max(1, Number.parseInt(String(redialSeconds)) || REDIAL_S),
    hangupSeconds: Math.max(0, Number.parseInt(String(hangupSeconds)) || 0),
    audio,
    video,
  };
}

export interface AutodialerHost {
  /** There is another call, or a lost one is being placed again. */
  isBusy(): boolean;
  call(uri: string, options: OutgoingCallOptions): void;
  hangUp(callUUID: string): void;
}

/** Calls somebody again and again. At most one thing is due at a time: the next call, or the end of the present one. */
export class Autodialer {
  private calls = 0;
  private callUUID: string | null = null;
  private isEstablished = false;
  private timer: number | null = null;

  constructor(
    readonly uri: string,
    private readonly plan: AutodialerPlan,
    private readonly host: AutodialerHost,
  ) {}

  start(): void {
    const { plan, uri } = this;
    const hangup = plan.hangupSeconds ? `${plan.hangupSeconds}s` : 'never';
    const delays = `redialAfter=${plan.redialSeconds}s hangupAfter=${hangup}`;
    timestampedLog(`[autodialer] START target=${uri} media=${this.media} ${delays}`);
    this.dial();
  }

  stop(reason: string): void {
    phone.timers.cancel(this.timer);
    timestampedLog('[autodialer] STOP after', this.calls, 'call(s) —', reason);
  }

  /** Also hears of calls that somebody else has placed: one with the same person takes the place of this one's. */
  callChanged(call: AnyCall, state: string): void {
    const isOurs = call.id === this.callUUID || call.remoteIdentity.uri.toLowerCase() === this.uri.toLowerCase();
    if (!isOurs) return;
    this.callUUID = call.id;
    if (state === 'established') this.answered(call.id);
    else if (state === 'terminated') this.ended();
  }

  private dial(): void {
    if (this.host.isBusy()) return this.next(this.redialMs, 'retry dial (line busy / app reconnecting)', this.redial);
    this.calls += 1;
    this.isEstablished = false;
    const callUUID = phone.crypto.uuid();
    this.callUUID = callUUID;
    timestampedLog('[autodialer] cycle', this.calls, '— dialing', this.uri, this.media, `callUUID=${callUUID}`);
    this.next(AUTODIALER_STALL_MS, 'redial (call stalled, no state change)', this.redial);
    const { audio, video } = this.plan;
    // A call always has a microphone: without "Audio" it lets nothing through.
    this.host.call(this.uri, { audio, video, muted: !audio, callUUID, skipCountdown: true });
  }

  private answered(callUUID: string): void {
    this.isEstablished = true;
    if (this.plan.hangupSeconds === 0) {
      timestampedLog('[autodialer] answered; holding (auto hangup disabled)');
      phone.timers.cancel(this.timer);
      return;
    }
    timestampedLog('[autodialer] answered');
    this.next(this.plan.hangupSeconds * 1000, 'auto hangup', () => {
      timestampedLog('[autodialer] auto hangup');
      this.next(AUTODIALER_STALL_MS, 'redial (no terminated after hangup)', this.redial);
      this.host.hangUp(callUUID);
    });
  }

  private ended(): void {
    timestampedLog(`[autodialer] call ${this.isEstablished ? 'ended normally' : 'FAILED (never established)'}`);
    this.callUUID = null;
    this.next(this.redialMs, 'redial', this.redial);
  }

  private readonly redial = (): void => this.dial();

  /** Takes the place of whatever was due. */
  private next(ms: number, label: string, act: () => void): void {
    phone.timers.cancel(this.timer);
    timestampedLog('[autodialer] next:', label, 'in', `${Math.round(ms / 1000)}s`);
    this.timer = phone.timers.after(ms, () => {
      try {
        act();
      } catch (error) {
        timestampedLog('[autodialer] scheduled action threw:', error);
      }
    });
  }

  private get redialMs(): number {
    return this.plan.redialSeconds * 1000;
  }

  private get media(): string {
    const { audio, video } = this.plan;
    return [audio && 'audio', video && 'video'].filter(Boolean).join('+');
  }
}
