import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { Route } from '../core/routes';
import { VIDEO_PROFILE } from '../foundation/constants';
import { timestampedLog } from '../foundation/log';
import type { Call } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { stopStream } from './streams';

/** Sound devices need a moment before they can be given back. */
const RELEASE_AFTER_MS = 400;

interface ChosenDevice {
  deviceId: string;
  label: string;
}

/** The one stream of camera and microphone that calls, rooms and the preview use. */
export const localMedia = operations({
  /**
   * The outcome shows in `localMedia`; with a route, the user gets there once the media are open. What comes after
   * somebody has hung up, or has asked again, is closed at once.
   */
  async getLocalMedia(
    constraints: MediaStreamConstraints = { audio: true, video: true },
    nextRoute: Route | null = null,
    callUUID: string | null = null,
  ): Promise<void> {
    const attempt = ++this._mediaAttempts;
    const isWanted = (): boolean => attempt === this._mediaAttempts && !this.unmounted;
    const id = callUUID ?? this.state.incomingCall?.id ?? this.state.currentCall?.id ?? '?';
    timestampedLog('[call] [media]', `call_id=${id}`, 'route', nextRoute, constraints);
    const isOpenAlready = callUUID !== null && callUUID === this._prewarmedMicCallUUID && !constraints.video;
    const stream = (isOpenAlready && takePrewarmedMic(this)) || (await openMedia(constraints, chosenCamera(this)));
    if (!isWanted()) {
      if (stream) stopStream(stream);
      return;
    }
    if (!stream) {
      this.postSystemNotification("Can't access camera or microphone");
      this.updateLoading(null, 'get_media');
      const shown = this.callOnScreen;
      if (shown?.kind === 'answering') this._leaveToOthers(shown.call.id);
      if (this.currentRoute !== '/ready') this.changeRoute('/ready', 'local media failure');
      return;
    }
    timestampedLog(`[call] [ui] call_id=${id}`, '07 getUserMedia_ok', isOpenAlready ? '(prewarm reused)' : '');
    const isUnseen = callUUID !== null && callUUID === this.outgoingMedia?.callUUID && this.outgoingMedia.cameraOff;
    if (isUnseen) for (const camera of stream.getVideoTracks()) camera.enabled = false; // the preview shows it so
    this.setState({ localMedia: stream });
    timestampedLog(`[call] [ui] call_id=${id}`, '08 localMedia_state_set');
    if (!nextRoute) return;
    this.setState({ loading: null });
    await this._yieldToEventLoop();
    if (isWanted()) this.changeRoute(nextRoute, 'media_ready');
  },

  /** Whoever still waits for media gets none. */
  closeLocalMedia(): void {
    this._mediaAttempts += 1;
    const { localMedia: stream } = this.state;
    if (!stream) {
      if (this._pendingTrackReleases === 0) this._markSwapTeardown('released');
      return;
    }
    timestampedLog('[call] Close local [media]');
    stopStream(stream);
    this._pendingTrackReleases += 1;
    this.setState({ localMedia: null });
    this.app.owned.after(RELEASE_AFTER_MS, () => {
      for (const track of stream.getTracks()) track.release?.();
      timestampedLog('[call] [media] released', stream.getTracks().length);
      this._pendingTrackReleases -= 1;
      if (this._pendingTrackReleases === 0) this._markSwapTeardown('released');
    });
  },

  _closePrewarmedMicStream(reason: string): void {
    const callUUID = this._prewarmedMicCallUUID;
    const stream = takePrewarmedMic(this);
    if (!stream) return;
    if (this.state.localMedia === stream) this.setState({ localMedia: null });
    stopStream(stream);
    for (const track of stream.getTracks()) track.release?.();
    timestampedLog(`[call] [ui] call_id=${callUUID ?? '?'}`, `prewarm_mic_closed reason=${reason}`);
  },

  /** An answered call needs its connection. */
  _closePrewarmedCall(callUUID: string, reason: string): void {
    const call: Call | undefined = this._prewarmedPcCalls.get(callUUID);
    this._prewarmedPcCalls.delete(callUUID);
    if (!call || call.state === 'accepted' || call.state === 'established') return;
    try {
      call._closeRTCPeerConnection();
      timestampedLog('[call] [ice]', `call_id=${callUUID}`, `prewarm_pc_closed reason=${reason}`, call.state);
    } catch (error) {
      timestampedLog('[call] [ice]', `call_id=${callUUID}`, 'prewarm_pc_close_threw:', error);
    }
  },

  /** The user's choice of camera or microphone, also for later calls. */
  async setDevice(device: (ChosenDevice & { kind: string }) | null): Promise<void> {
    const choice = device && { deviceId: device.deviceId, label: device.label };
    if (device?.kind === 'videoinput') await this.setAccountSetting('device.cameraDevice', choice);
    if (device?.kind === 'audioinput') await this.setAccountSetting('device.micDevice', choice);
    if (this.state.localMedia) stopStream(this.state.localMedia);
    await this.getLocalMedia();
  },
});

/** Without a camera, the call begins with sound alone. Null when there is no microphone either. */
async function openMedia(
  { audio = true, video }: MediaStreamConstraints,
  camera: ChosenDevice | null,
): Promise<MediaStream | null> {
  const { webrtc } = phone;
  if (!webrtc) return null;
  const wanted = { audio, video: video === true ? await pictureAs(camera) : (video ?? false) };
  try {
    return await webrtc.getUserMedia(wanted);
  } catch (error) {
    timestampedLog('Access to local media failed, trying audio only', error);
  }
  return webrtc.getUserMedia({ audio: true, video: false }).catch(() => null);
}

async function pictureAs(camera: ChosenDevice | null): Promise<MediaTrackConstraints> {
  const { frameRate, height, width } = VIDEO_PROFILE;
  const exactly = (value: number): ConstrainULongRange => ({ ideal: value, max: value });
  const picture = { width: exactly(width), height: exactly(height), frameRate: exactly(frameRate) };
  const deviceId = camera && (await findCamera(camera));
  return deviceId ? { ...picture, deviceId: { exact: deviceId } } : picture;
}

/** After an update, the phone may know the same camera under another id. */
async function findCamera({ deviceId, label }: ChosenDevice): Promise<string | undefined> {
  try {
    const devices = await phone.webrtc!.enumerateDevices();
    const cameras = devices.filter(({ kind }) => kind === 'videoinput');
    const chosen = cameras.find((camera) => camera.deviceId === deviceId);
    return (chosen ?? cameras.find((camera) => camera.label && camera.label === label))?.deviceId;
  } catch (error) {
    timestampedLog('Error: device enumeration failed:', error);
    return undefined;
  }
}

/** Opened while the phone rang, so that the answer is heard at once. */
function takePrewarmedMic(root: Nuvra): MediaStream | null {
  const stream = root._prewarmedMicStream;
  root._prewarmedMicStream = null;
  root._prewarmedMicCallUUID = null;
  return stream;
}

function chosenCamera(root: Nuvra): ChosenDevice | null {
  const chosen = root.state.accountSetting['device']?.['cameraDevice'];
  return chosen && typeof chosen === 'object' ? (chosen as ChosenDevice) : null;
}
