import { USER_AGENT } from '../../foundation/deviceTexts';
import { Belongings } from '../../foundation/belongings';
import { timestampedLog } from '../../foundation/log';
import { type PstnRules, pstnWireUriToE164 } from '../../foundation/phoneNumbers';
import type {
  Account,
  Call,
  CallState,
  CallStateData,
  Connection,
  Header,
  MediaDirections,
  RegistrationState,
} from '../../nuvrartc/types';
import { phone } from '../../platform/phone';
import { cameraIn, type Facing } from '../camera';
import { stopStream } from '../streams';
import { headersFor } from './callHeaders';
import { dialledTarget } from './dialledTarget';
import { negotiatedCodecs } from './negotiatedCodecs';
import { carriesVideo, hasVideo, offersVideo } from './pictures';
import { findRemoteUserAgent } from './remoteUserAgent';

const ANSWER_WITHIN_MS = 25_000;

/** How large the camera's picture should be; null where the user has no wish. */
export interface VideoEncoderTarget {
  width: number | null;
  height: number | null;
  frameRate: number | null;
}

/** What a call has the app do. */
export interface CallHost {
  readonly state: {
    account: Account | null;
    connection: Connection | null;
    registrationState: RegistrationState | null;
    localMedia: MediaStream | null;
    iceServers: RTCIceServer[];
  };
  readonly deviceId: string;
  _idOnScreen(): string | null;
  /** The user looks at the call. */
  _showsCall(): boolean;
  getEffectivePstnRules(): PstnRules;
  hangupCall(callUUID: string | null, reason: string): void;
  shouldAdvertiseZrtpCapability(address: string, call: Call | null): boolean;
  getVideoEncoderTarget(): VideoEncoderTarget;
  reapplyVideoEncoderParams(call: Call): void;
}

export interface Dialled {
  id: string;
  target: string;
  video: boolean;
  /** Nobody has to press "Start now" any more. */
  atOnce: boolean;
}

/** One call between two people, from the user's wish or answer to its end, whatever they look at. Screens draw it. */
export class TwoPersonCall {
  call: Call | null = null;
  /** Of the other side, as the user has dialled it where that is known. */
  address: string;
  userStartedCall: boolean;
  /** The call carries no picture. */
  audioOnly: boolean;
  /** It does, and the user wants to see the audio screen. */
  forceAudioView = false;
  /** Somebody calls with video: the user decides about the own camera. */
  asksForCamera = false;
  /** The user wants to add the own camera, and looks at its picture first. */
  upgrade: { stream: MediaStream; facing: Facing } | null = null;
  /** The other side has added video: the own camera has joined, and shows nothing yet. */
  cameraInitiallyMuted = false;
  remoteUserAgent: string | null = null;
  failure: string | null = null;

  private isStartOver = false;
  private isAnswered = false;
  private owned = new Belongings();
  private cameraFor: object | null = null;
  private cancelUpgradeTimer: (() => void) | null = null;
  private readonly listeners = new Set<() => void>();

  private constructor(
    private readonly host: CallHost,
    readonly id: string,
    facts: { address: string; video: boolean; atOnce: boolean },
  ) {
    this.address = facts.address;
    this.audioOnly = !facts.video;
    this.userStartedCall = facts.atOnce;
    phone.events.on<{ callId: string }>('nuvraScreenShareRequested', ({ callId }) => {
      if (callId === this.call?.id) this.showVideoForShare();
    });
  }

  static dialled(host: CallHost, { atOnce, id, target, video }: Dialled): TwoPersonCall {
    return new TwoPersonCall(host, id, { address: target, atOnce, video });
  }

  /** `video`: answered with the camera open. */
  static accepted(
    host: CallHost,
    call: Call,
    { asksForCamera, video }: { asksForCamera: boolean; video: boolean },
  ): TwoPersonCall {
    const address = pstnWireUriToE164(call.remoteIdentity.uri, host.getEffectivePstnRules());
    const one = new TwoPersonCall(host, call.id, { address, atOnce: true, video });
    one.asksForCamera = video && asksForCamera && !call._nuvraCameraPromptHandled;
    one.forceAudioView = one.asksForCamera;
    one.take(call);
    return one;
  }

  watch(changed: () => void): () => void {
    this.listeners.add(changed);
    return () => this.listeners.delete(changed);
  }

  private changed(): void {
    for (const listener of this.listeners) listener();
  }

  /** Asked again whenever something has come that the call may have waited for. */
  proceed(): void {
    const { localMedia } = this.host.state;
    if (!localMedia) return;
    if (this.call?.direction === 'incoming') this.answer(localMedia);
    else if (this.awaitsPlacing && this.canConnect()) this.place(localMedia);
  }

  // ---- placing

  /** The call has no other side yet. */
  get awaitsPlacing(): boolean {
    return !this.isStartOver && !this.call && this.host._idOnScreen() === this.id;
  }

  private canConnect(): boolean {
    const { connection, registrationState } = this.host.state;
    return this.userStartedCall && connection?.state === 'ready' && registrationState === 'registered';
  }

  confirmStart(): void {
    this.userStartedCall = true;
    this.changed();
    this.proceed();
  }

  private place(localStream: MediaStream): void {
    const { account, iceServers } = this.host.state;
    if (!account) return;
    this.isStartOver = true;
    try {
      const target = dialledTarget(this.address, this.host.getEffectivePstnRules());
      const headers = this.headers('INVITE');
      this.take(account.call(target, { id: this.id, pcConfig: { iceServers }, localStream, headers }));
    } catch (error) {
      timestampedLog('[call] the call was not placed:', error);
      this.failure = 'Cannot start the call';
      this.hangup('connection_failed');
    }
    this.changed();
  }

  private headers(kind: 'INVITE' | '200 OK'): Header[] {
    const { deviceId } = this.host;
    const peer = this.call?.remoteIdentity.uri ?? dialledTarget(this.address, this.host.getEffectivePstnRules());
    const offersZrtp = this.host.shouldAdvertiseZrtpCapability(peer, this.call);
    return headersFor(kind, { deviceId, userAgent: USER_AGENT, offersZrtp });
  }

  hangup(reason: string): void {
    this.isStartOver = true;
    this.host.hangupCall(this.id, reason);
  }

  // ---- answering

  private answer(localStream: MediaStream): void {
    const { call } = this;
    if (call?.state !== 'incoming' || this.isAnswered) return;
    this.audioOnly = !hasVideo(localStream);
    if (this.asksForCamera) for (const track of localStream.getVideoTracks()) track.enabled = false;
    if (this.asksForCamera) call._nuvraInitialVideoMuteApplied = true;
    this.isAnswered = true;
    try {
      const pcConfig = { iceServers: this.host.state.iceServers };
      call.answer({ pcConfig, localStream, headers: this.headers('200 OK') });
    } catch (error) {
      timestampedLog('[call]', call.id, 'the answer failed:', error);
      this.isAnswered = false;
      this.hangup('answer_failed');
    }
    this.changed();
  }

  // ---- following

  /** The one that was placed; or one that the server offers once more. */
  take(call: Call): void {
    if (call === this.call) return;
    this.owned.release();
    this.owned = new Belongings();
    this.call = call;
    this.isAnswered = false;
    const changed = (_old: CallState | null, state: CallState, data: CallStateData): void => this.follow(state, data);
    const updated = (media?: { hasLocalVideo: boolean; hasRemoteVideo: boolean }): void => this.mediaUpdated(media);
    const asked = (request: { remoteMediaDirections: MediaDirections }): void => void this.answerUpdate(request);
    call.on('stateChanged', changed).on('mediaUpdated', updated).on('updateRequest', asked);
    this.owned.add(() => call.off('stateChanged', changed).off('mediaUpdated', updated).off('updateRequest', asked));
    this.readUserAgent(call);
    this.changed();
  }

  private follow(state: CallState, { headers = [] }: CallStateData): void {
    const call = this.call!;
    if (state === 'accepted') {
      if (headers.length > 0) call._acceptedHeaders = headers;
      if (hasVideo(this.host.state.localMedia)) this.audioOnly = false;
    }
    if (state === 'established') {
      this.noteCodecs(call);
      this.dropUnansweredVideo(call);
    }
    if (state === 'accepted' || state === 'established') this.readUserAgent(call);
    if (state === 'terminated') {
      this.cameraFor = null;
      this.cancelUpgrade();
    }
    this.changed();
  }

  /** Nobody wants to be seen by somebody who has answered without a picture. */
  private dropUnansweredVideo(call: Call): void {
    const [remote] = call.getRemoteStreams();
    const [direction] = call.remoteMediaDirections.video;
    const answersWithPicture = (!remote || hasVideo(remote)) && direction !== 'recvonly' && direction !== 'inactive';
    if (answersWithPicture || this.audioOnly) return;
    call.getLocalStreams()[0]?.getVideoTracks()[0]?.stop();
    this.audioOnly = true;
  }

  private mediaUpdated(media?: { hasLocalVideo: boolean; hasRemoteVideo: boolean }): void {
    const call = this.call!;
    this.noteCodecs(call);
    this.cancelUpgradePromptTimer();
    this.audioOnly = !media?.hasLocalVideo && !media?.hasRemoteVideo;
    if (this.audioOnly) this.forceAudioView = false;
    else this.host.reapplyVideoEncoderParams(call);
    this.changed();
  }

  private noteCodecs(call: Call): void {
    const descriptions = [call._pc?.remoteDescription, call._pc?.localDescription];
    const answer = descriptions.find((description) => description?.type === 'answer');
    if (answer) call._cdrCodecs = { ...call._cdrCodecs, ...negotiatedCodecs(answer.sdp) };
  }

  private readUserAgent(call: Call): void {
    const isOutgoing = call.direction === 'outgoing';
    const answer = call._answerSdp ?? call._pc?.remoteDescription?.sdp;
    const found = findRemoteUserAgent({
      headers: isOutgoing ? call._acceptedHeaders : call.headers,
      descriptions: isOutgoing ? [answer, call._incomingSdp] : [call._incomingSdp, answer],
    });
    if (found) this.remoteUserAgent = call._cdrRemoteUserAgent = found;
  }

  // ---- the question about the camera

  enableCamera(): void {
    const streams = [this.host.state.localMedia, this.call?.getLocalStreams()[0]];
    const tracks = new Set(streams.flatMap((stream) => stream?.getVideoTracks() ?? []));
    for (const track of tracks) track.enabled = true;
    this.cameraDecided();
    this.asksForCamera = false;
    this.forceAudioView = false;
    this.changed();
    // The picture has come while the user was in the chat: nothing was opened for them there.
    if (tracks.size === 0) void this.addCamera();
  }

  stayUnseen(): void {
    if (this.call) this.call._nuvraCameraPromptHandled = true;
    this.asksForCamera = false;
    this.changed();
  }

  private cameraDecided(): void {
    if (!this.call) return;
    this.call._nuvraCameraPromptHandled = true;
    this.call._nuvraInitialVideoMuteApplied = true;
  }

  private showVideoForShare(): void {
    this.stayUnseen();
    this.forceAudioView = false;
    this.changed();
  }

  toggleView(): void {
    if (!this.audioOnly) this.forceAudioView = !this.forceAudioView;
    this.changed();
  }

  // ---- more pictures

  private async openCamera(): Promise<MediaStream | null> {
    const question = {};
    this.cameraFor = question;
    try {
      const stream = await phone.webrtc!.getUserMedia(this.upgradeConstraints());
      if (this.cameraFor === question) return stream;
      stopStream(stream);
    } catch (error) {
      timestampedLog('[call] the camera does not open:', error);
    }
    return null;
  }

  private upgradeConstraints(): MediaStreamConstraints {
    const { frameRate, height, width } = this.host.getVideoEncoderTarget();
    const atMost = (value: number): ConstrainULongRange => ({ ideal: value, max: value });
    return {
      audio: false,
      video: {
        width: atMost(width ?? 640),
        height: atMost(height ?? 480),
        ...(frameRate && { frameRate: atMost(frameRate) }),
      },
    };
  }

  async startVideo(): Promise<void> {
    if (!this.call || this.upgrade) return;
    const stream = await this.openCamera();
    if (!stream) return;
    this.upgrade = { stream, facing: 'front' };
    this.changed();
  }

  /** The user has left the call's screen. */
  lookAway(): void {
    this.cameraFor = null;
    this.cancelUpgrade();
  }

  sendUpgrade(): void {
    const { call, upgrade } = this;
    this.cancelUpgradePromptTimer();
    this.upgrade = null;
    this.asksForCamera = false;
    this.forceAudioView = false;
    if (call && upgrade) {
      this.cameraDecided();
      if (addVideo(call, upgrade.stream))
        this.cancelUpgradeTimer = this.owned.after(ANSWER_WITHIN_MS, () => this.upgrade && this.cancelUpgrade());
    }
    this.changed();
  }

  private async addCamera(): Promise<void> {
    const stream = await this.openCamera();
    if (stream && this.call) addVideo(this.call, stream);
  }

  cancelUpgrade(): void {
    const { call, upgrade } = this;
    this.cancelUpgradePromptTimer();
    if (!upgrade) return;
    stopStream(upgrade.stream);
    // The other side has added a picture meanwhile, and would be the reason to ask the same once more.
    if (call && !this.audioOnly) call._nuvraCameraPromptHandled = true;
    this.upgrade = null;
    this.changed();
  }

  flipUpgrade(): void {
    const track = this.upgrade?.stream.getVideoTracks()[0];
    if (!this.upgrade || !track?._switchCamera) return;
    track._switchCamera();
    this.upgrade = { ...this.upgrade, facing: this.upgrade.facing === 'front' ? 'back' : 'front' };
    this.changed();
  }

  private cancelUpgradePromptTimer(): void {
    this.cancelUpgradeTimer?.();
    this.cancelUpgradeTimer = null;
  }

  /** The other side's picture is always welcome; the own one joins, and shows nothing until the user wants it. */
  private async answerUpdate(request: { remoteMediaDirections: MediaDirections }): Promise<void> {
    const call = this.call!;
    // The user has a camera in the call already, or is about to add it; or looks at something else.
    const needsCamera =
      offersVideo(request) && !this.upgrade && !cameraIn(call.getLocalStreams()[0]) && this.host._showsCall();
    const stream = needsCamera ? await this.openCamera() : null;
    if (!stream) {
      const isNews = offersVideo(request) && this.audioOnly && !cameraIn(call.getLocalStreams()[0]);
      if (isNews && !this.host._showsCall()) this.asksForCamera = this.forceAudioView = call.direction === 'incoming';
      return void answerUpdate(call, {});
    }
    for (const track of stream.getVideoTracks()) track.enabled = false;
    call._nuvraCameraPromptHandled = false;
    this.cameraInitiallyMuted = true;
    this.changed();
    if (answerUpdate(call, { localStream: stream })) return;
    stopStream(stream);
    this.cameraInitiallyMuted = false;
    this.changed();
  }
}

void carriesVideo;

function addVideo(call: Call, localStream: MediaStream): boolean {
  try {
    call.addVideo({ localStream });
    return true;
  } catch (error) {
    timestampedLog('[call] the camera was not added:', error);
    stopStream(localStream);
    return false;
  }
}

function answerUpdate(call: Call, options: { localStream?: MediaStream }): boolean {
  try {
    call.answerUpdate(options);
    return true;
  } catch (error) {
    timestampedLog('[call] the change of sound and picture was not answered:', error);
    return false;
  }
}
