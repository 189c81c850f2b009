import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { operations } from '../core/operations';
import type { AppState } from '../core/state';

/** The phone answers a choice of device with a report; without one, the next choice is free again after this time. */
const DEVICE_REPORT_WITHIN_MS = 2000;
const EARPIECE = 'BUILTIN_EARPIECE';
const SPEAKER = 'BUILTIN_SPEAKER';
const headsets = ['BLUETOOTH_SCO', 'WIRED_HEADSET', 'USB_HEADSET'];

export const hasHeadset = (outputs: readonly string[]): boolean => outputs.some((type) => headsets.includes(type));

/** Nobody holds a folded phone, or one with a headset, to the ear. */
export const offeredOutputs = (outputs: readonly string[], isFolded: boolean): string[] =>
  outputs.filter((type) => type !== EARPIECE || !(isFolded || hasHeadset(outputs)));

/** How a call's sound follows the user's choice, the ear, and the fold of the phone. */
export const audioReactions = operations({
  /** Old Androids route a call's sound through the in-call audio manager. */
  get useInCallManger(): boolean {
    return phone.device.os === 'android' && phone.device.apiLevel < 31;
  },

  /** Further choices wait until the phone has reported this one. */
  _outputChosen(): void {
    const device = this.state.userSelectedDevice;
    if (!device) return;
    this.setState({ userSelectedDevice: null, waitForCommunicationsDevicesChanged: !this.useInCallManger });
    if (this.useInCallManger) return;
    this._routeCallAudio(this.activeCall?.id ?? '', device);
    this.owned.after(DEVICE_REPORT_WITHIN_MS, () => {
      this.setState({ waitForCommunicationsDevicesChanged: false });
      phone.modules.AudioRouteModule?.getEvent();
    });
  },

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
      this._moveCallToEar(near);
      return;
    }
    const reasons = Object.entries(facts).map(([name, value]) => `${name}=${value}`);
    timestampedLog('[proximity] in-call route skipped', before.proximityNear, '->', near, ...reasons);
    if (screenSharing || video) this._turnScreen(true);
  },

  _moveCallToEar(near: boolean): void {
    timestampedLog(`[proximity] in-call -> ${near ? 'EARPIECE + screen OFF' : 'SPEAKER + screen ON'}`);
    if (!this.useInCallManger) void this.selectAudioDevice(near ? EARPIECE : SPEAKER);
    else if (near) this.speakerphoneOff();
    else this.speakerphoneOn();
    this._turnScreen(!near);
  },

  _foldChanged(before: AppState): void {
    if (before.isFolded !== null) phone.keyboard.dismiss();
    this._detectOrientation(phone.window.size());
    void this._readFontScale();
  },

  _outputsChanged(): void {
    const { audioOutputs, isFolded, userChangedAudioDevice } = this.state;
    const outputs = audioOutputs.map(({ type }) => type);
    if (userChangedAudioDevice && !hasHeadset(outputs)) this.setState({ userChangedAudioDevice: false });
    this.setState({
      availableAudioDevices: phone.device.os === 'android' ? offeredOutputs(outputs, isFolded === true) : outputs,
    });
  },

  /** The earpiece is inside a folded phone. */
  _foldedDuringCall(): void {
    const { isFolded, selectedAudioDevice } = this.state;
    if (phone.device.os !== 'android' || !isFolded || !this.activeCall) return;
    if (!selectedAudioDevice || selectedAudioDevice === EARPIECE) void this.selectAudioDevice(SPEAKER);
  },
});
