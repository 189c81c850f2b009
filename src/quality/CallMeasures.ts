import { timestampedLog } from '../foundation/log';
import { utils } from '../nuvrartc';
import type { Call, StatsRecord } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { type CallSample, sampleOfStats, SilenceWatch, smoothLevel } from './trafficSample';

const LEVELS_EVERY_MS = 200;
const KEPT_SAMPLES = 30;

export interface Measures {
  samples: readonly CallSample[];
  /** 0 to 1. */
  remoteLevel: number;
  localLevel: number;
  /** Somebody has made a sound: the call lives. */
  isHeard: boolean;
}

interface Microphone {
  isMuted: boolean;
  setMuted(isMuted: boolean): void;
}

const nothing: Measures = { samples: [], remoteLevel: 0, localLevel: 0, isHeard: false };

/** What the audio screen shows of a call's line. Only the views that read it are drawn again. */
export class CallMeasures {
  private shown = nothing;
  private call: Call | null = null;
  private microphone: Microphone | null = null;
  private sampler: number | null = null;
  private silence = new SilenceWatch();
  private readonly listeners = new Set<() => void>();

  readonly read = (): Measures => this.shown;
  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  follow(call: Call | null, microphone: Microphone): void {
    this.microphone = microphone;
    if (call !== this.call) {
      this.leave();
      this.call = call;
      this.silence = new SilenceWatch();
      call?.statistics.on('stats', this.take);
      this.show(nothing);
    }
    if (call?.state === 'established') this.sampler ??= phone.timers.every(LEVELS_EVERY_MS, () => void this.listen());
    else if (call?.state === 'terminated') {
      this.stopListening();
      this.show({ remoteLevel: 0, localLevel: 0, isHeard: false });
    }
  }

  leave(): void {
    this.call?.statistics.off('stats', this.take);
    this.call = null;
    this.stopListening();
  }

  private readonly take = ({ data }: StatsRecord): void => {
    const track = this.call?.getLocalStreams()[0]?.getAudioTracks()[0];
    const { microphone } = this;
    if (track && microphone && microphone.isMuted === track.enabled) {
      timestampedLog(
        `[mute-sync] UI/stream drift: ui=${microphone.isMuted} stream=${!track.enabled} — correcting UI to match stream`,
      );
      microphone.setMuted(!track.enabled);
    }
    const sample = sampleOfStats(data);
    if (!sample) return;
    const ticks = this.silence.look(track ? !track.enabled : (microphone?.isMuted ?? false), sample);
    if (ticks !== null) this.noteSilence(ticks, sample);
    this.show({ samples: [...this.shown.samples, sample].slice(-KEPT_SAMPLES) });
  };

  private noteSilence(ticks: number, sample: CallSample): void {
    const { incomingBitrate, outgoingBitrate, packetRateInbound, packetRateOutbound } = sample;
    timestampedLog(
      `[no-audio] call ${this.call?.id} unmuted but no outbound audio for ${ticks} ticks —`,
      `outPkts/s=${packetRateOutbound} inPkts/s=${packetRateInbound} outKbps=${outgoingBitrate} inKbps=${incomingBitrate}`,
      '— likely CallKit audio-session race; mute/unmute would restart the audio unit',
    );
  }

  private async listen(): Promise<void> {
    const { call } = this;
    const report = await call?._pc?.getStats().catch(() => null);
    if (!report || call !== this.call || this.sampler === null) return;
    let [remote, local] = [0, 0];
    for (const { audioLevel, kind, mediaType, type } of utils.entriesOf(report)) {
      if ((kind !== 'audio' && mediaType !== 'audio') || typeof audioLevel !== 'number') continue;
      if (type === 'inbound-rtp') remote = audioLevel;
      else if (type === 'media-source' || (type === 'outbound-rtp' && local === 0)) local = audioLevel;
    }
    const { isHeard, localLevel, remoteLevel } = this.shown;
    const next = {
      remoteLevel: smoothLevel(remoteLevel, remote),
      localLevel: smoothLevel(localLevel, local),
      isHeard: isHeard || remote > 0 || local > 0,
    };
    if (next.remoteLevel !== remoteLevel || next.localLevel !== localLevel || next.isHeard !== isHeard) this.show(next);
  }

  private stopListening(): void {
    phone.timers.cancel(this.sampler);
    this.sampler = null;
  }

  private show(change: Partial<Measures>): void {
    this.shown = { ...this.shown, ...change };
    for (const listener of this.listeners) listener();
  }
}
