import { Belongings } from '../../foundation/belongings';
import { timestampedLog } from '../../foundation/log';
import type { Call, CallEvents } from '../../nuvrartc/types';
import { phone } from '../../platform/phone';
import { cameraIn, type Facing, restBehindOthers } from '../camera';
import { stopStream } from '../streams';
import type { VideoEncoderTarget } from './CallHost';
import { noteCodecs } from './peerNotes';
import { answersWithVideo, hasVideo, offersVideo } from './pictures';
import type { TwoPersonCall } from './TwoPersonCall';

/** Whether the user wants to be seen: asked before they see the other side, or over that picture. */
export type CameraQuestion = 'beforePicture' | 'overPicture';

/** The user's own picture, before the other side sees it. */
export interface CameraPreview {
  stream: MediaStream;
  facing: Facing;
}

/** A second preview does not outlive the first offer that nobody answers. */
const ANSWERED_WITHIN_MS = 25_000;

/** Whether a call of two has sound alone or a picture too, and whether its user is seen. */
export class CallPictures {
  question: CameraQuestion | null = null;
  preview: CameraPreview | null = null;
  /** The call has a picture, and the user looks at the sound alone. */
  private isPutAway = false;
  /** Whether the user was seen before that. */
  private wasSeen = false;
  /** The user has answered with sound alone. */
  private mayAskOnceMore = false;
  /** Counts who asked for the camera: only the last one gets it. */
  private cameraAttempts = 0;
  private owned = new Belongings();
  private stopWaiting: (() => void) | null = null;

  constructor(
    private readonly callOfTwo: TwoPersonCall,
    public hasVideo: boolean,
  ) {}

  get showsVideo(): boolean {
    return this.hasVideo && !this.isPutAway && this.question !== 'beforePicture';
  }

  /**
   * From the picture to the sound alone, and back. Nobody is seen while their screen shows a telephone. As in rooms, whoever
   * wants to see then is asked whether to be seen.
   */
  switchView(): void {
    this.isPutAway = this.hasVideo && !this.isPutAway;
    const gate = this.callOfTwo.call?.gate;
    if (!this.isPutAway && this.wasSeen) gate?.let({ video: true });
    this.wasSeen = this.isPutAway && gate?.lets.video === true;
    if (this.isPutAway) gate?.let({ video: false });
    if (!this.isPutAway && this.mayAskOnceMore) this.question = 'overPicture';
    this.mayAskOnceMore &&= this.isPutAway;
    this.callOfTwo.tellChanged();
  }

  /** Whatever was asked: the user shows the phone's screen now, and that begins with the picture. */
  lookAtPicture(): void {
    this.question = null;
    this.isPutAway = false;
    this.callOfTwo.tellChanged();
  }

  /** With these, the call is placed or answered. */
  startWith(localMedia: MediaStream): void {
    this.setVideo(hasVideo(localMedia));
    this.callOfTwo.tellChanged();
  }

  /** Until the call ends, or comes anew. */
  follow(call: Call, owned: Belongings): void {
    this.owned = owned;
    const offered = (offer: CallEvents['updateRequest'][0]): void => void this.answerOffer(call, offer);
    const updated = (media: CallEvents['mediaUpdated'][0]): void => this.mediaUpdated(call, media);
    const failed = (error: Error): void => timestampedLog('[call] the change of sound and picture failed:', error);
    const dropped = (): void => {
      if (this.question) this.stayUnseen();
      this.mayAskOnceMore = false; // nobody can be seen any more
    };
    call.on('updateRequest', offered).on('mediaUpdated', updated).on('updateFailed', failed);
    call.on('zrtpStrictH264VideoDrop', dropped);
    restBehindOthers(call, owned);
    owned.add(
      phone.events.on<{ callId: string; isNewCamera: boolean }>('nuvraCallMediaChanged', ({ callId, isNewCamera }) => {
        if (callId === call.id && isNewCamera) this.callOfTwo.host.reapplyVideoEncoderParams(call);
      }),
    );
    owned.add(() => {
      call.off('updateRequest', offered).off('mediaUpdated', updated).off('updateFailed', failed);
      call.off('zrtpStrictH264VideoDrop', dropped);
      this.lookAway();
    });
  }

  /** Nobody wants to be seen by somebody who has answered without a picture. */
  established(call: Call): void {
    if (!this.hasVideo || answersWithVideo(call)) return;
    call.gate.let({ video: false });
    for (const track of call.getLocalStreams()[0]?.getVideoTracks() ?? []) track.stop();
    this.setVideo(false);
  }

  /** The user wants to be seen. */
  async showMyself(): Promise<void> {
    const { call } = this.callOfTwo;
    call?.gate.let({ video: true });
    this.lookAtPicture();
    // The other side's picture has come while the user was in a chat: nothing was opened for them there.
    if (call?.state !== 'established' || cameraIn(call.getLocalStreams()[0])) return;
    const stream = await this.openCamera();
    if (stream) addVideo(call, stream);
  }

  /** The camera can still be opened later. */
  stayUnseen(): void {
    this.callOfTwo.call?.gate.let({ video: false });
    this.mayAskOnceMore = this.question === 'beforePicture';
    this.question = null;
    this.isPutAway = this.hasVideo;
    this.wasSeen = false;
    this.callOfTwo.tellChanged();
  }

  /** The user wants to add a picture to the call, and sees it first. */
  async openPreview(): Promise<void> {
    if (this.callOfTwo.call?.state !== 'established' || this.preview) return;
    const stream = await this.openCamera();
    if (stream) this.setPreview({ stream, facing: 'front' });
  }

  flipPreview(): void {
    const { preview } = this;
    const camera = preview?.stream.getVideoTracks()[0];
    if (!preview || !camera?._switchCamera) return;
    camera._switchCamera();
    this.setPreview({ ...preview, facing: preview.facing === 'front' ? 'back' : 'front' });
  }

  sendPreview(): void {
    const { callOfTwo, preview } = this;
    this.stopWaiting?.();
    this.preview = null;
    this.lookAtPicture();
    callOfTwo.call?.gate.let({ video: true });
    if (callOfTwo.call && preview && addVideo(callOfTwo.call, preview.stream))
      this.stopWaiting = this.owned.after(ANSWERED_WITHIN_MS, () => this.closePreview());
  }

  closePreview(): void {
    if (!this.preview) return;
    stopStream(this.preview.stream);
    this.setPreview(null);
  }

  /** A camera that opens for nobody closes at once. */
  lookAway(): void {
    this.cameraAttempts += 1;
    this.closePreview();
  }

  private setPreview(preview: CameraPreview | null): void {
    this.preview = preview;
    this.callOfTwo.tellChanged();
  }

  private setVideo(isThere: boolean): void {
    this.hasVideo = isThere;
    if (isThere) return;
    this.question = null;
    this.isPutAway = false;
  }

  /** The other side's picture is always welcome. The own camera joins, and shows nothing until the user wants it. */
  private async answerOffer(call: Call, offer: CallEvents['updateRequest'][0]): Promise<void> {
    const isSeen = this.preview !== null || cameraIn(call.getLocalStreams()[0]) !== null;
    const isNews = offersVideo(offer) && !this.hasVideo && !isSeen && !call._zrtpStrictNoVideo;
    if (isNews) call.gate.let({ video: false });
    const stream = isNews && this.callOfTwo.isInSight ? await this.openCamera() : null;
    if (stream) this.question = 'overPicture';
    else if (isNews && !this.callOfTwo.isInSight) this.question = 'beforePicture';
    this.callOfTwo.tellChanged();
    try {
      call.answerUpdate(stream ? { localStream: stream } : {});
    } catch (error) {
      timestampedLog('[call] the change of sound and picture was not answered:', error);
      if (stream) stopStream(stream);
      this.question = null;
    }
  }

  private mediaUpdated(call: Call, { hasLocalVideo, hasRemoteVideo }: CallEvents['mediaUpdated'][0]): void {
    noteCodecs(call);
    this.stopWaiting?.();
    this.setVideo(hasLocalVideo || hasRemoteVideo);
    if (this.hasVideo) this.callOfTwo.host.reapplyVideoEncoderParams(call);
    this.callOfTwo.tellChanged();
  }

  /** Null when none opens, or nobody wants it by then. */
  private async openCamera(): Promise<MediaStream | null> {
    this.cameraAttempts += 1;
    const attempt = this.cameraAttempts;
    try {
      const stream = await phone.webrtc!.getUserMedia(cameraOf(this.callOfTwo.host.getVideoEncoderTarget()));
      if (attempt === this.cameraAttempts) return stream;
      stopStream(stream);
    } catch (error) {
      timestampedLog('[call] the camera does not open:', error);
    }
    return null;
  }
}

function cameraOf({ frameRate, height, width }: VideoEncoderTarget): MediaStreamConstraints {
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
