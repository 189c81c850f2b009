import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { timestampedLog } from '../../foundation/log';
import type { AudioDevice, CommunicationsDevices } from '../../platform/modules';
import { phone } from '../../platform/phone';
import {
  bestHeadset,
  EARPIECE,
  hasHeadset,
  isBuiltIn,
  judgeRoute,
  sameDevice,
  sameDevices,
  SPEAKER,
  sortedByName,
  WIRED_HEADSET,
} from './audioRouteRules';

/** What the phone tells of its sound devices, and with them whether it is folded. */
export const audioDevices = operations({
  async getAudioState(): Promise<void> {
    this._hear('CommunicationsDevicesChanged', (root, devices: CommunicationsDevices) =>
      root._audioDevicesChanged(devices),
    );
    try {
      phone.modules.AudioRouteModule?.getEvent();
    } catch (error) {
      timestampedLog('Audio device status error', error);
    }
  },

  _audioDevicesChanged(reported: CommunicationsDevices): void {
    const devices = phone.device.os === 'ios' ? this._headphones.settle(reported, Date.now()) : reported;
    const { folded, selected } = devices;
    const inputs = sortedByName(devices.inputs);
    const outputs = sortedByName(devices.outputs);
    const { audioInputs, audioOutputs, isFolded, waitForCommunicationsDevicesChanged } = this.state;
    if (waitForCommunicationsDevicesChanged) this.setState({ waitForCommunicationsDevicesChanged: false });
    if (folded !== isFolded) this.setState({ isFolded: folded });
    if (!sameDevices(inputs, audioInputs)) this.setState({ audioInputs: inputs });
    const areNew = !sameDevices(outputs, audioOutputs);
    if (areNew) this.setState({ audioOutputs: outputs, hasHeadset: hasHeadset(outputs) });
    // A route that is chosen here is reported with the next event.
    if (this._useAwaitedRoute() || (areNew && followHeadsets(this, outputs))) return;
    if (defendRoute(this, selected, outputs) || !selected) return;
    if (!sameDevice(selected, this.state.selectedDevice))
      this.setState({ selectedDevice: selected, selectedAudioDevice: selected.type });
  },

  _watchRoute(desired: string | null): void {
    this._routeWatch = desired ? { desired, corrections: 0, correctedAt: 0 } : null;
  },

  /** The plug is often noticed before the headset is listed: it gets the sound as soon as it is there. */
  _wiredHeadsetDetect({ isPlugged }: { isPlugged: boolean }): void {
    this.setState({ headsetIsPlugged: isPlugged });
    // Whoever has the sound in another headset keeps it there.
    if (!isPlugged || !this.activeCall || !isBuiltIn(this.state.selectedAudioDevice)) return;
    this._awaitedRoute = WIRED_HEADSET;
    this._useAwaitedRoute();
  },

  headsetPresent(): boolean {
    const { audioOutputs, headsetIsPlugged } = this.state;
    return headsetIsPlugged || hasHeadset(audioOutputs);
  },
});

/** A headset that is put on during a call gets the sound, unless the user has chosen otherwise. */
function followHeadsets(root: Nuvra, outputs: readonly AudioDevice[]): boolean {
  const { selectedAudioDevice: route, userChangedAudioDevice } = root.state;
  const headset = bestHeadset(outputs);
  if (root.useInCallManger) {
    if (headset && route !== SPEAKER) return root._useRoute(headset);
    return !headset && !isBuiltIn(route) && root._useRoute(EARPIECE);
  }
  if (!root.activeCall || userChangedAudioDevice || !headset || !isBuiltIn(route)) return false;
  timestampedLog('[audio] [device] headset appeared mid-call — auto-selecting', headset);
  return root._useRoute(headset);
}

/** Android moves the sound of a call when other apps make sounds. Answers whether it was moved back. */
function defendRoute(root: Nuvra, selected: AudioDevice | null, outputs: readonly AudioDevice[]): boolean {
  const watch = root._routeWatch;
  const reported = selected?.type ?? '';
  if (phone.device.os !== 'android' || root.useInCallManger || !root.activeCall) return false;
  if (!watch || reported === watch.desired) return false;
  const now = Date.now();
  const judgement = judgeRoute(watch, { reported, outputs, folded: root.state.isFolded === true }, now);
  if (judgement === 'accept') {
    timestampedLog('[audio] [watchdog] accepting', reported, 'instead of', watch.desired);
    root._watchRoute(reported);
  }
  if (judgement !== 'correct') return false;
  watch.corrections += 1;
  watch.correctedAt = now;
  const change = [reported, 'instead of', watch.desired, 'attempt', watch.corrections];
  timestampedLog('[audio] [watchdog] unsolicited route change to', ...change);
  root._applyRoute(outputs.find(({ type }) => type === watch.desired)!);
  return true;
}
