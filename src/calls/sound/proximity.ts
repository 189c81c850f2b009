import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { timestampedLog } from '../../foundation/log';
import { phone } from '../../platform/phone';
import { bestHeadset, EARPIECE, SPEAKER } from './audioRouteRules';

/** The sensor that notices the phone at the ear, and where the sound goes because of it. */
export const proximity = operations({
  /** It runs during audio calls only. */
  _syncProximitySensor(origin: string): void {
    const isNeeded = this.activeCall !== null && !this.videoCallNow();
    if (isNeeded === this._proximitySensorOn) return;
    this._proximitySensorOn = isNeeded;
    timestampedLog('[proximity] sensor', isNeeded ? 'on' : 'off', origin);
    try {
      if (isNeeded) phone.callAudio.startProximitySensor();
      else phone.callAudio.stopProximitySensor();
    } catch (error) {
      timestampedLog('[proximity] sensor toggle failed', error);
    }
  },

  _stopProximitySensor(): void {
    this._proximitySensorOn = false;
    this._turnScreen(true);
    try {
      phone.callAudio.stopProximitySensor();
    } catch (error) {
      timestampedLog('[proximity] stopProximitySensor failed', error);
    }
  },

  /** Dark while the phone is at the ear. Only Android must be told when to light up again. */
  _turnScreen(on: boolean): void {
    if (on && phone.device.os !== 'android') return;
    try {
      phone.callAudio.turnScreen(on);
    } catch (error) {
      timestampedLog(`[proximity] turnScreen${on ? 'On' : 'Off'} failed`, error);
    }
  },

  handleProximity({ proximity: proximityNear }: { proximity: boolean }): void {
    const { headsetIsPlugged, isFolded, selectedAudioDevice } = this.state;
    const gates: [name: string, isClosed: boolean][] = [
      ['setting disabled', !usesProximity(this)],
      ['headset is plugged', headsetIsPlugged],
      ['BT SCO active', selectedAudioDevice === 'BLUETOOTH_SCO'],
      ['device folded', isFolded === true],
      ['video call', this.videoCallNow()],
    ];
    const closed = gates.find(([, isClosed]) => isClosed);
    if (closed) timestampedLog('[proximity] gate:', closed[0]);
    else this.setState({ proximityNear });
  },

  /** Switches the sensor on or off for good. */
  toggleProximity(): void {
    const isOn = !usesProximity(this);
    timestampedLog('[app] Proximity sensor', isOn ? 'enabled' : 'disabled');
    void this.setAccountSetting('device.proximityEnabled', isOn);
  },

  /** Answers whether the phone itself says where the sound belongs; then it goes there. */
  setProximityChosenDevice(): boolean {
    const { audioOutputs, isFolded, proximityNear, userChangedAudioDevice: isChosen } = this.state;
    const isHeadsetOn = this.headsetPresent();
    if (isHeadsetOn && !isChosen) {
      const headset = bestHeadset(audioOutputs);
      if (headset) this._useRoute(headset);
      else if (this.useInCallManger) this.speakerphoneOff();
      return true;
    }
    const isAway = this.videoCallNow() || (isFolded && !isChosen);
    if (isHeadsetOn || (isFolded && isChosen) || !(isAway || usesProximity(this))) return false;
    this._useRoute(!isAway && proximityNear ? EARPIECE : SPEAKER);
    return true;
  },
});

function usesProximity(root: Nuvra): boolean {
  return Boolean(root.state.accountSetting['device']?.['proximityEnabled']);
}
