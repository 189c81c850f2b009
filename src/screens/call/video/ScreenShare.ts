import { stopStream } from '../../../calls/streams';
import { Belongings } from '../../../foundation/belongings';
import { SCREEN_SHARING } from '../../../foundation/contentTypes';
import { timestampedLog } from '../../../foundation/log';
import type { Call, CallState, ScreenShareLike } from '../../../nuvrartc/types';
import { phone } from '../../../platform/phone';
import { cameraIn, findVideoSender, isOver } from '../../../calls/camera';
import { reviveCamera } from './cameraRevival';
import { encodeForScreen } from './screenEncoding';
import { tellMediaChanged } from './useCallNews';
import { readFramesSent } from './videoFigures';

const LOOK_EVERY_MS = 3000;
/** A screen on which nothing moves sends nothing. Only the log hears of it. */
const STILL_AFTER_MS = 30_000;
const BROADCAST_WITHIN_MS = 20_000;
const CONFIRM_EVERY_MS = 1000;
/** Time for the user to press "Stop" in the system's sheet. */
const STOPS_WITHIN_MS = 3000;
const INSETS_AFTER_MS = 350;

/** Calls between camera and screen: until their user has answered, or the camera is back, another press does nothing. */
const changing = new WeakSet<Call>();

/**
 * Sends the phone's screen in place of the camera. Belongs to the call: it goes on while the user is in a chat or in
 * another app, and ends with the capture or with the call.
 */
export class ScreenShare implements ScreenShareLike {
  private readonly owned = new Belongings();
  private readonly screen: MediaStreamTrack;
  private restoreEncoding: (() => Promise<void>) | null = null;
  private isStopSignalled = false;
  /** iOS: the user has really started the broadcast, */
  private isBroadcast = false;
  /** and only the user can end it: the sheet for it is open. */
  private isStopping = false;

  private constructor(
    private readonly call: Call,
    private readonly capture: MediaStream,
    private readonly sender: RTCRtpSender,
    private readonly camera: MediaStreamTrack | null,
  ) {
    this.screen = capture.getVideoTracks()[0]!;
  }

  /** `started`: others see the screen, so there is something better to look at than the call. */
  static async start(call: Call, started: () => void): Promise<void> {
    if (changing.has(call) || call._nuvraScreenShare || isOver(call)) return;
    changing.add(call);
    try {
      const capture = await openCapture(call);
      if (!capture) return;
      const share = await ScreenShare.send(call, capture);
      if (share) await share.begin(started);
    } finally {
      changing.delete(call);
    }
  }

  /** Swaps the track and keeps the sender, with whatever seals it. */
  private static async send(call: Call, capture: MediaStream): Promise<ScreenShare | null> {
    const [screen] = capture.getVideoTracks() as [MediaStreamTrack];
    const stream = call.getLocalStreams()[0];
    const camera = cameraIn(stream);
    call.gate.freeScreen(screen);
    try {
      const present = findVideoSender(call);
      if (present) await call.gate.exchange(present, screen);
      else {
        call.addVideo({ localStream: capture }); // the other side has agreed to no picture yet
        stream?.removeTrack(screen);
      }
      const sender = present ?? call.getSenders().find(({ track }) => track === screen);
      if (isOver(call) || !sender) throw new Error('The call is over');
      return new ScreenShare(call, capture, sender, camera);
    } catch (error) {
      console.log('[screen-share] replaceTrack(screen) failed:', (error as Error).message);
      stopStream(capture);
      return null;
    }
  }

  async begin(started: () => void): Promise<void> {
    const { call, owned, screen } = this;
    call._nuvraScreenShare = this;
    const callChanged = (_before: CallState | null, state: CallState): void => {
      if (state === 'terminated') this.callEnded();
    };
    call.on('stateChanged', callChanged);
    owned.add(() => call.off('stateChanged', callChanged));
    const ended = (): void => this.captureEnded();
    screen.addEventListener('ended', ended);
    owned.add(() => screen.removeEventListener('ended', ended));
    tellMediaChanged(call);
    this.signal('start');
    const restore = await encodeForScreen(this.sender, screen);
    if (!owned.lasts) return void restore();
    this.restoreEncoding = restore;
    if (phone.device.os === 'android') {
      started();
      this.watch();
    } else await this.confirmBroadcast(started);
  }

  /** By the user. On iOS the system has the last word. */
  stop(): void {
    const { showBroadcastPicker } = phone.webrtc!;
    if (!showBroadcastPicker || !this.isBroadcast || this.isStopping) return this.end();
    this.isStopping = true;
    showBroadcastPicker();
    this.owned.after(STOPS_WITHIN_MS, () => this.end());
  }

  signalStop(): void {
    if (this.isStopSignalled) return;
    this.isStopSignalled = true;
    this.signal('stop');
  }

  /** Nothing tells an app of iOS whether its user has really started the broadcast, except the pictures. */
  private async confirmBroadcast(started: () => void): Promise<void> {
    const { call, owned } = this;
    const before = (await readFramesSent(call._pc)) ?? 0;
    const since = Date.now();
    const look = async (): Promise<void> => {
      const sent = await readFramesSent(call._pc);
      if (!owned.lasts || this.isStopping) return;
      if (sent !== null && sent > before) {
        this.isBroadcast = true;
        this.signal('start');
        started();
        return this.watch();
      }
      if (Date.now() - since < BROADCAST_WITHIN_MS) return void owned.after(CONFIRM_EVERY_MS, () => void look());
      console.log('[screen-share] ✗ iOS broadcast never started (no frames in 20s) — reverting');
      this.end();
      phone.alert.show(
        'Screen sharing did not start',
        'The broadcast was not started. Tap Share Screen and choose Nuvra (Tesmo), then "Start Broadcast".',
        [{ text: 'OK' }],
      );
    };
    owned.after(CONFIRM_EVERY_MS, () => void look());
  }

  /** Not every capture says that it has died. */
  private watch(): void {
    let last: number | null = null;
    let changedAt = Date.now();
    let isStill = false;
    const look = async (): Promise<void> => {
      if (this.screen.readyState !== 'live') return this.captureEnded();
      const sent = await readFramesSent(this.call._pc);
      if (sent === null || !this.owned.lasts) return;
      if (sent !== last) {
        if (isStill) console.log('[screen-share] frames resumed — framesSent now', sent);
        [last, changedAt, isStill] = [sent, Date.now(), false];
      } else if (!isStill && Date.now() - changedAt >= STILL_AFTER_MS) {
        isStill = true;
        console.log('[screen-share] ⚠ no new frames for 30s. Normal for a motionless screen; the share goes on.');
      }
    };
    this.owned.every(LOOK_EVERY_MS, () => void look());
  }

  /** From outside the app: in the status bar, in the system's sheet, or by the system itself. */
  private captureEnded(): void {
    if (!this.owned.lasts) return;
    console.log('[screen-share] screen track ENDED — broadcast/projection stopped by OS or user');
    try {
      phone.modules.NuvraBridge?.bringAppToForeground();
    } catch {}
    this.end();
    phone.events.emit('nuvraScreenShareStopped', { callId: this.call.id });
  }

  private callEnded(): void {
    // The broadcast would go on, and nobody but the user can end it.
    if (this.isBroadcast && !this.isStopping) phone.webrtc!.showBroadcastPicker?.();
    this.end();
  }

  private end(): void {
    const { call, camera, capture, owned, sender } = this;
    if (!owned.lasts) return;
    owned.release();
    delete call._nuvraScreenShare;
    this.signalStop();
    stopStream(capture);
    refreshInsets();
    if (!isOver(call)) void this.bringCameraBack(sender, camera);
    tellMediaChanged(call);
  }

  /** As it was: off, if it was off. */
  private async bringCameraBack(sender: RTCRtpSender, before: MediaStreamTrack | null): Promise<void> {
    const { call } = this;
    changing.add(call);
    try {
      await call.gate.exchange(sender, cameraIn(call.getLocalStreams()[0]) ?? before);
    } catch (error) {
      console.log('[screen-share] restore camera replaceTrack failed:', (error as Error).message);
    }
    await this.restoreEncoding?.();
    changing.delete(call);
    if (before && call.gate.lets.video) await reviveCamera(call, sender);
  }

  private signal(action: 'start' | 'stop'): void {
    const { call } = this;
    if (isOver(call)) return console.log('[screen-share] skipping', action, 'signal — call already', call.state);
    try {
      call.sendMessage(JSON.stringify({ action }), SCREEN_SHARING, {}, (error) => {
        if (error) console.log('[screen-share] signal', action, 'failed:', error);
      });
      console.log('[screen-share] signalled peer:', action);
    } catch (error) {
      console.log('[screen-share] signal', action, 'failed:', error);
    }
  }
}

/** Null when the user refuses, or has nobody to show it to any more. */
async function openCapture(call: Call): Promise<MediaStream | null> {
  let capture: MediaStream;
  try {
    capture = await phone.webrtc!.getDisplayMedia();
  } catch (error) {
    console.log('[screen-share] getDisplayMedia rejected:', (error as Error).message);
    return null;
  }
  if (isOver(call) || capture.getVideoTracks().length === 0) {
    timestampedLog('[screen-share] the screen is not needed any more');
    stopStream(capture);
    return null;
  }
  phone.webrtc!.showBroadcastPicker?.();
  return capture;
}

/** Android keeps those of the app that was in front. */
function refreshInsets(): void {
  phone.timers.after(INSETS_AFTER_MS, () => {
    try {
      phone.modules.NuvraBridge?.refreshSystemInsets();
    } catch {}
  });
}
