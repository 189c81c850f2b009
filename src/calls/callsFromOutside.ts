import { operations } from '../core/operations';
import {
  cleanDialHandle,
  isConferenceUri,
  normalizeUri,
  stripTrunkZeroAfterCountryCode,
} from '../foundation/addresses';
import { timestampedLog } from '../foundation/log';
import { callEndReasons } from '../platform/callScreen';
import { phone } from '../platform/phone';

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
    if (this.currentRoute === '/login') {
      timestampedLog('[call]', callUUID, 'is not placed: whoever signs in next has not dialled it');
      return this.callKeeper?.endCall(callUUID, callEndReasons.failed);
    }
    this.backToForeground();
    if (isConference) void this.callKeepStartConference(handle, { audio: true, video: true, callUUID });
    else {
      const target = stripTrunkZeroAfterCountryCode(normalizeUri(handle, this.state.defaultDomain), rules);
      if (target !== handle) timestampedLog('[call]', handle, 'is dialled as', target);
      void this.callKeepStartCall(target, { audio: true, video: Boolean(request.video), callUUID });
    }
    this._notificationCenter?.removeNotification();
  },
});
