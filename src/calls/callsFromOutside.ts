import { operations } from '../core/operations';
import {
  cleanDialHandle,
  isConferenceUri,
  normalizeUri,
  stripTrunkZeroAfterCountryCode,
} from '../foundation/addresses';
import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';

export interface LastDialled {
  uri: string;
  video: boolean;
  ts: number;
}

/** Calls that the user starts outside the app. */
export const callsFromOutside = operations({
  /** A call that the phone has begun already is placed; without one, the user sees the address and decides. */
  startCallFromCallKeeper(request: { handle?: string; callUUID?: string; video?: boolean }): void {
    timestampedLog('[call] Starting call from OS...');
    const handle = request.handle?.trim();
    if (!handle) return timestampedLog('[call] the phone has named nobody to call');
    const rules = this.getEffectivePstnRules();
    const isConference = isConferenceUri(handle, this.state.defaultConferenceDomain);
    if (!request.callUUID && !isConference) {
      const target = stripTrunkZeroAfterCountryCode(cleanDialHandle(handle), rules);
      return this.prefillDialTarget(target, handle, 'os_call_intent');
    }
    const callUUID = request.callUUID ?? phone.crypto.uuid();
    this.backToForeground();
    if (isConference) void this.callKeepStartConference(handle, { audio: true, video: true, callUUID });
    else {
      const target = stripTrunkZeroAfterCountryCode(normalizeUri(handle, this.state.defaultDomain), rules);
      if (target !== handle) timestampedLog('[call]', handle, 'is dialled as', target);
      void this.callKeepStartCall(target, { audio: true, video: Boolean(request.video), callUUID });
    }
    this._notificationCenter?.removeNotification();
  },

  /** A headset's button, or a voice command, calls the last person again. */
  async headsetRedial(source: string): Promise<void> {
    if (this.activeCall) return timestampedLog('[headset-redial] ignored — a call is already in progress');
    if (this.state.registrationState !== 'registered') {
      timestampedLog('[headset-redial]', source, 'waits for the registration');
      this._pendingHeadsetRedial = true;
      return this.respawnConnection('headset-redial');
    }
    const last = this._lastDialedUri ?? (await jsonStore.get<LastDialled>('lastDialedUri').catch(() => null));
    if (last?.uri) await this.callKeepStartCall(last.uri, { audio: true, video: last.video, skipCountdown: true });
    else this.postSystemNotification('No recent call to redial');
  },
});
