import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { timestampedLog } from '../../foundation/log';
import type { CallAudioRoute } from '../../platform/callAudio';
import type { AudioDevice } from '../../platform/modules';
import { phone } from '../../platform/phone';
import { bestHeadset, EARPIECE, hasHeadset, SPEAKER } from './audioRouteRules';

/** The phone answers a choice with a report; without one, the next choice is free again after this time. */
const REPORT_WITHIN_MS = 2000;
const LOOK_AGAIN_MS = 3000;
const MODE_SETTLES_MS = 500;

/** What old Androids call the routes. They know none to a USB headset. */
const oldRoutes: Readonly<Record<string, CallAudioRoute>> = {
  BUILTIN_EARPIECE: 'earpiece',
  BUILTIN_SPEAKER: 'speaker',
  WIRED_HEADSET: 'headset',
  BLUETOOTH_SCO: 'bluetooth',
};
const fallbacks: Readonly<Record<string, AudioDevice>> = {
  [EARPIECE]: { id: '', type: EARPIECE, name: 'Earpiece' },
  [SPEAKER]: { id: '', type: SPEAKER, name: 'Speaker' },
};

/** Where the sound of a call goes. */
export const audioRoutes = operations({
  /** Old Androids route a call's sound through the in-call audio manager. */
  get useInCallManger(): boolean {
    return phone.device.os === 'android' && phone.device.apiLevel < 31;
  },

  /** Also in mid-call: the route is chosen anew. */
  audioManagerStart(): void {
    const { audioOutputs, isFolded, outgoingCallUUID, selectedDevice } = this.state;
    this.setState({ userChangedAudioDevice: false });
    this._syncProximitySensor('audioManagerStart');
    const { useInCallManger } = this;
    const builtIn = isFolded && !useInCallManger ? SPEAKER : useInCallManger ? EARPIECE : null;
    const type = bestHeadset(audioOutputs) ?? builtIn;
    const device = type ? (findOutput(this, type) ?? fallbacks[type]!) : selectedDevice;
    timestampedLog('[audio] [device] call start', useInCallManger ? '(legacy)' : '', device?.type);
    if (type)
      this.setState({
        selectedDevice: device,
        selectedAudioDevice: type,
        hasHeadset: hasHeadset(audioOutputs),
        speakerPhoneEnabled: type === SPEAKER,
      });
    if (useInCallManger) {
      phone.callAudio.start();
      lookForDevices(this);
      return;
    }
    this._watchRoute(device?.type ?? null);
    phone.modules.AudioRouteModule?.start(device);
    const callUUID = this.activeCall?.id ?? outgoingCallUUID;
    if (callUUID && device) pinRoute(callUUID, device);
  },

  /** With a call's UUID, the sound stays while another call is live. */
  audioManagerStop(callUUID?: string, withBusyTone = false): void {
    if (this._hasOtherLiveCalls(callUUID)) return timestampedLog('[audio] audioManagerStop SKIPPED for', callUUID);
    this._watchRoute(null);
    this._awaitedRoute = null;
    this._stopLookingForDevices?.();
    this._stopProximitySensor();
    logAudioMode('before the stop');
    if (!this.useInCallManger) phone.modules.AudioRouteModule?.stop();
    if (this.useInCallManger || withBusyTone) phone.callAudio.stop(withBusyTone);
    this.owned.after(MODE_SETTLES_MS, () => logAudioMode('after the stop'));
  },

  /** The user's choice. */
  async selectAudioDevice(type: string): Promise<void> {
    if (this.state.waitForCommunicationsDevicesChanged)
      return timestampedLog('[audio]', type, 'is refused: another choice is being applied');
    if (this._useRoute(type)) this.setState({ userChangedAudioDevice: true });
  },

  /** The app's choice: while another one is being applied it waits. Answers whether anything changes. */
  _useRoute(type: string): boolean {
    const { selectedAudioDevice, waitForCommunicationsDevicesChanged } = this.state;
    this._awaitedRoute = null;
    if (type === selectedAudioDevice) return false;
    if (waitForCommunicationsDevicesChanged) {
      this._awaitedRoute = type;
      return false;
    }
    const device = findOutput(this, type);
    this._watchRoute(type);
    this.setState({ selectedAudioDevice: type, speakerPhoneEnabled: type === SPEAKER });
    if (this.useInCallManger) {
      this.setState({ selectedDevice: device });
      routeAsOnOldPhones(this, type);
    } else if (device) {
      this.setState({ waitForCommunicationsDevicesChanged: true });
      this._applyRoute(device);
      this.app.owned.after(REPORT_WITHIN_MS, () => {
        this.app.nuvra.setState({ waitForCommunicationsDevicesChanged: false });
        phone.modules.AudioRouteModule?.getEvent();
      });
    }
    return true;
  },

  /** Answers whether a choice that had to wait could be made. */
  _useAwaitedRoute(): boolean {
    const type = this._awaitedRoute;
    const isThere = type === SPEAKER || type === EARPIECE || (type !== null && findOutput(this, type) !== null);
    return isThere && this._useRoute(type!);
  },

  _applyRoute(device: AudioDevice): void {
    const { AudioRouteModule } = phone.modules;
    if (AudioRouteModule?.setActiveDeviceForCall) pinRoute(this.activeCall?.id ?? '', device);
    else AudioRouteModule?.setActiveDevice(device);
  },

  /** What the user has chosen before the call was sent goes for this call too. */
  _pinChosenDevice(callUUID: string): void {
    const { selectedDevice } = this.state;
    if (selectedDevice && !this.useInCallManger) pinRoute(callUUID, selectedDevice);
  },

  speakerphoneOn(): void {
    if (this.state.headsetIsPlugged) return timestampedLog('[call] Speakerphone disabled if headset is on');
    timestampedLog('[call] Speakerphone On');
    this._useRoute(SPEAKER);
  },

  speakerphoneOff(): void {
    timestampedLog('[call] Speakerphone Off');
    const { selectedAudioDevice, speakerPhoneEnabled } = this.state;
    if (speakerPhoneEnabled || selectedAudioDevice === SPEAKER) this._useRoute(EARPIECE);
    if (speakerPhoneEnabled !== false) this.setState({ speakerPhoneEnabled: false });
  },

  toggleSpeakerPhone(): void {
    if (this.state.speakerPhoneEnabled) this.speakerphoneOff();
    else this.speakerphoneOn();
  },
});

/** Android keeps one route for each call. */
function pinRoute(callUUID: string, device: AudioDevice): void {
  const { AudioRouteModule } = phone.modules;
  if (!AudioRouteModule?.setActiveDeviceForCall) return;
  timestampedLog('[audio] [device] pinning telecom route for call', callUUID, device.type);
  try {
    AudioRouteModule.setActiveDeviceForCall(callUUID, device);
  } catch (error) {
    timestampedLog('[audio] telecom route pin failed:', error);
  }
}

function routeAsOnOldPhones(root: Nuvra, type: string): void {
  const route = oldRoutes[type];
  if (!route) return timestampedLog('[audio] no route to', type);
  phone.callAudio.setRoute(route);
  phone.callAudio.forceSpeaker(route === 'speaker');
  if (root.activeCall) phone.callScreen.setRoute(root.activeCall.id, route);
}

function lookForDevices(root: Nuvra): void {
  root._stopLookingForDevices?.();
  const look = (): void => {
    phone.modules.AudioRouteModule?.getEvent();
    root._stopLookingForDevices = root.owned.after(LOOK_AGAIN_MS, look);
  };
  look();
}

function findOutput(root: Nuvra, type: string): AudioDevice | null {
  return root.state.audioOutputs.find((output) => output.type === type) ?? null;
}

function logAudioMode(when: string): void {
  if (phone.device.os !== 'android') return;
  void phone.modules.AudioRouteModule?.getAudioModeName().then(
    (mode) => timestampedLog('[audio-mode]', when, mode),
    () => undefined,
  );
}
