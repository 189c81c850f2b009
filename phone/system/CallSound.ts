import type { CallAudio, CallAudioRoute } from '../../src/platform/callAudio';
import type { AudioDevice, AudioRouteModule } from '../../src/platform/modules';
import type { Ground } from '../Ground';
import type { CallTone, Headset } from '../PhoneView';
import type { Screen } from '../Screen';
import type { AppPlace } from './AppPlace';

const EARPIECE: AudioDevice = { id: '1', type: 'BUILTIN_EARPIECE', name: 'Earpiece' };
const SPEAKER: AudioDevice = { id: '2', type: 'BUILTIN_SPEAKER', name: 'Speaker' };
const MICROPHONE: AudioDevice = { id: '3', type: 'BUILTIN_MIC', name: 'Microphone' };
const headsets: Record<Headset, AudioDevice> = {
  WIRED_HEADSET: { id: '4', type: 'WIRED_HEADSET', name: 'Wired headset' },
  BLUETOOTH_SCO: { id: '5', type: 'BLUETOOTH_SCO', name: 'Bluetooth headset' },
  USB_HEADSET: { id: '6', type: 'USB_HEADSET', name: 'USB headset' },
};
const routes: Record<CallAudioRoute, string> = {
  earpiece: EARPIECE.type,
  speaker: SPEAKER.type,
  headset: 'WIRED_HEADSET',
  bluetooth: 'BLUETOOTH_SCO',
};

const BUSY_TONE_MS = 4000;
/** Milliseconds on and off, while the phone rings. */
const RINGING = Array.from({ length: 30 }, () => [900, 1100]).flat();

/** Where the sound of calls goes, and the tones around them. */
export class CallSound {
  private selected = EARPIECE;
  private isInCall = false;
  private readonly wakeful = new Set<string>();
  private hasSensor = false;
  private stopTone = (): void => undefined;
  private busyToneEnds: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly screen: Screen,
    private readonly place: AppPlace,
    private readonly playTone: Ground['playTone'],
  ) {}

  /** "CommunicationsDevicesChanged" */
  report(): void {
    const { isFolded, headsets: plugged } = this.screen.view;
    const outputs = this.outputs();
    this.place.running?.emit('CommunicationsDevicesChanged', {
      selected: this.selected,
      inputs: [MICROPHONE, ...plugged.map((type) => headsets[type])],
      outputs,
      mode: this.mode(),
      folded: isFolded,
    });
  }

  /** A device that was just plugged in takes the sound of a call, as on a real phone. */
  plug(headset: Headset, isPlugged: boolean): void {
    const others = this.screen.view.headsets.filter((type) => type !== headset);
    this.screen.change({ headsets: isPlugged ? [...others, headset] : others });
    if (isPlugged && this.isInCall) this.select(headset);
    else if (!this.outputs().includes(this.selected)) this.select(EARPIECE.type);
    if (headset === 'WIRED_HEADSET') this.place.running?.emit('WiredHeadset', { isPlugged });
    this.report();
  }

  holdToEar(isAtEar: boolean): void {
    this.screen.change({ isAtEar });
    if (this.hasSensor) this.place.running?.emit('Proximity', { isNear: isAtEar });
  }

  /** Until it is answered, refused or given up, or the app asks for silence. */
  ring(): void {
    this.play('ringtone');
    this.screen.change({ vibration: RINGING });
  }

  stopRinging(): void {
    if (this.screen.view.callTone !== 'ringtone') return;
    this.silence();
    this.screen.change({ vibration: [] });
  }

  /** The next run of the app begins without a call. */
  release(): void {
    if (this.screen.view.callTone === 'ringback') this.silence();
    this.isInCall = false;
    this.hasSensor = false;
    this.select(EARPIECE.type);
    this.screen.change({ isScreenDark: false });
    this.wakeful.clear();
    this.keepScreenOn('call', false);
  }

  facility(): CallAudio {
    return {
      start: () => this.begin(),
      stop: (withBusyTone = false) => {
        this.end();
        if (!withBusyTone) return;
        this.play('busy');
        this.busyToneEnds = setTimeout(() => this.silence(), BUSY_TONE_MS);
      },
      setRoute: (route) => this.choose(routes[route]),
      forceSpeaker: (isForced) => {
        if (isForced) this.choose(SPEAKER.type);
        else if (this.selected === SPEAKER) this.choose(EARPIECE.type);
      },
      startRingback: () => this.play('ringback'),
      stopRingback: () => {
        if (this.screen.view.callTone === 'ringback') this.silence();
      },
      stopRingtone: () => this.stopRinging(),
      startProximitySensor: () => {
        this.hasSensor = true;
        if (this.screen.view.isAtEar) this.place.running?.emit('Proximity', { isNear: true });
      },
      stopProximitySensor: () => void (this.hasSensor = false),
      turnScreen: (on) => this.screen.change({ isScreenDark: !on }),
      keepScreenOn: (isOn) => this.keepScreenOn('call', isOn),
    };
  }

  /** Until nobody has a reason any more. */
  keepScreenOn(reason: 'call' | 'waiting for calls', isOn: boolean): void {
    if (isOn) this.wakeful.add(reason);
    else this.wakeful.delete(reason);
    this.screen.change({ staysOn: this.wakeful.size > 0 });
  }

  routes(): AudioRouteModule {
    const isAndroid = this.screen.view.os === 'android';
    const choose = (device: AudioDevice): void => this.choose(device.type);
    return {
      getEvent: () => this.report(),
      start: (device) => {
        this.begin();
        if (device) this.select(device.type);
        this.report();
      },
      stop: () => {
        this.end();
        this.report();
      },
      setActiveDevice: choose,
      getAudioModeName: async () => this.mode(),
      ...(isAndroid
        ? {
            setActiveDeviceForCall: (_callUUID: string, device: AudioDevice) => choose(device),
            cleanupTelecomConnection: () => undefined,
            getRecordingInputDevices: async () => [
              MICROPHONE,
              ...this.screen.view.headsets.map((type) => headsets[type]),
            ],
            setRecordingInputDevice: async ({ type }: { type: string }) => {
              const { name } = [MICROPHONE, ...Object.values(headsets)].find((one) => one.type === type) ?? MICROPHONE;
              return { type, name, engaged: type === MICROPHONE.type || this.isPlugged(type) };
            },
            restoreAfterBluetoothInputRecording: async () => undefined,
          }
        : {
            reactivate: () => this.begin(),
            prepareForRecording: async () => undefined,
            restoreAfterRecording: async () => undefined,
          }),
    };
  }

  private begin(): void {
    this.isInCall = true;
    if (this.screen.view.callTone === 'busy') this.silence();
  }

  private end(): void {
    this.isInCall = false;
    this.select(this.screen.view.headsets.at(-1) ?? EARPIECE.type);
    if (this.screen.view.callTone !== 'ringtone') this.silence(); // the next call may ring already
  }

  private choose(type: string): void {
    this.select(type);
    this.report();
  }

  /** What isn't there can't be chosen. */
  private select(type: string): void {
    this.selected = this.outputs().find((device) => device.type === type) ?? this.selected;
    if (!this.outputs().includes(this.selected)) this.selected = SPEAKER;
    this.screen.change({ soundGoesTo: this.selected.type });
  }

  private outputs(): AudioDevice[] {
    return [EARPIECE, SPEAKER, ...this.screen.view.headsets.map((type) => headsets[type])];
  }

  private isPlugged(type: string): boolean {
    return this.screen.view.headsets.some((headset) => headset === type);
  }

  private mode(): string {
    return this.isInCall ? 'MODE_IN_COMMUNICATION' : 'MODE_NORMAL';
  }

  private play(tone: CallTone): void {
    const { callTone } = this.screen.view;
    if (callTone === tone || callTone === 'ringtone') return;
    this.silence();
    this.stopTone = this.playTone(tone);
    this.screen.change({ callTone: tone });
  }

  private silence(): void {
    clearTimeout(this.busyToneEnds);
    this.stopTone();
    this.stopTone = () => undefined;
    if (this.screen.view.callTone) this.screen.change({ callTone: null });
  }
}
