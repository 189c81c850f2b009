import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import type { AppState } from '../../core/state';
import { timestampedLog } from '../../foundation/log';
import type { AudioDevice } from '../../platform/modules';
import { phone } from '../../platform/phone';
import { EARPIECE, hasHeadset, SPEAKER } from './audioRouteRules';

/** Nobody holds a folded phone, or one with a headset, to the ear. */
export const offeredOutputs = (outputs: readonly AudioDevice[], isFolded: boolean): AudioDevice[] =>
  outputs.filter(({ type }) => type !== EARPIECE || !(isFolded || hasHeadset(outputs)));

/** How a call's sound follows the user's choice, the ear, and the fold of the phone. */
export const audioReactions = operations({
  _followProximity(before: AppState): void {
    const { accountSetting, isFolded, proximityNear: near } = this.state;
    const video = this.videoCallNow();
    if (video && near) {
      timestampedLog('[proximity] video call — clearing proximityNear + screen ON');
      this.setState({ proximityNear: false });
      this._turnScreen(true);
    }
    if (near === before.proximityNear) return;
    const facts = {
      enabled: Boolean(accountSetting['device']?.['proximityEnabled']),
      hasHeadset: this.headsetPresent(),
      folded: isFolded === true,
      screenSharing: Boolean(this.activeCall?._nuvraScreenShare),
      video,
      inCall: Boolean(this.activeCall),
    };
    const { enabled, inCall, screenSharing } = facts;
    if (enabled && inCall && !facts.hasHeadset && !facts.folded && !screenSharing && !video) {
      const manager = `useInCallManger=${this.useInCallManger}`;
      timestampedLog('[proximity] in-call route change', before.proximityNear, '->', near, manager);
      moveCallToEar(this, near);
      return;
    }
    const reasons = Object.entries(facts).map(([name, value]) => `${name}=${value}`);
    timestampedLog('[proximity] in-call route skipped', before.proximityNear, '->', near, ...reasons);
    if (screenSharing || video) this._turnScreen(true);
  },

  _foldChanged(before: AppState): void {
    if (before.isFolded !== null) phone.keyboard.dismiss();
    this._detectOrientation(phone.window.size());
    void this._readFontScale();
  },

  _outputsChanged(): void {
    const { audioOutputs, isFolded, userChangedAudioDevice } = this.state;
    if (userChangedAudioDevice && !hasHeadset(audioOutputs)) this.setState({ userChangedAudioDevice: false });
    const isAndroid = phone.device.os === 'android';
    const offered = isAndroid ? offeredOutputs(audioOutputs, isFolded === true) : audioOutputs;
    this.setState({ availableAudioDevices: offered.map(({ type }) => type) });
  },

  /** The earpiece is inside a folded phone. */
  _foldedDuringCall(): void {
    const { isFolded, selectedAudioDevice } = this.state;
    if (phone.device.os !== 'android' || !isFolded || !this.activeCall) return;
    if (!selectedAudioDevice || selectedAudioDevice === EARPIECE) this._useRoute(SPEAKER);
  },
});

function moveCallToEar(root: Nuvra, near: boolean): void {
  timestampedLog(`[proximity] in-call -> ${near ? 'EARPIECE + screen OFF' : 'SPEAKER + screen ON'}`);
  root._useRoute(near ? EARPIECE : SPEAKER);
  root._turnScreen(!near);
}
