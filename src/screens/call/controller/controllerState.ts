import { pstnWireUriToE164 } from '../../../foundation/phoneNumbers';
import type { Call as RtcCall, CallState } from '../../../nuvrartc/types';
import type { Facing } from '../camera';
import type { CallProps } from './CallProps';

export interface ControllerState {
  callState: CallState | null;
  /** Of the other side, as the user has dialled it where that is known. */
  address: string;
  /** Nobody has to press "Start now" any more. */
  userStartedCall: boolean;
  /** The call carries no picture. */
  audioOnly: boolean;
  /** It does, and the user wants to see the audio screen. */
  forceAudioView: boolean;
  /** Somebody calls with video: the user decides about the own camera. */
  incomingCameraPrompt: boolean;
  /** The user wants to add the own camera, and looks at its picture first. */
  upgrade: { stream: MediaStream; facing: Facing } | null;
  /** The other side has added video: the own camera has joined, and shows nothing yet. */
  cameraInitiallyMuted: boolean;
  remoteUserAgent: string | null;
  /** Why the call could not begin. */
  failure: string | null;
}

export const hasVideo = (stream: MediaStream | null | undefined): boolean =>
  stream ? stream.getVideoTracks().length > 0 : false;

/** Whether the other side sends a picture, or wants one. */
export const offersVideo = ({ remoteMediaDirections }: Pick<RtcCall, 'remoteMediaDirections'>): boolean =>
  remoteMediaDirections.video.some((direction) => direction !== 'inactive');

/**
 * What is left of an offer that was answered with sound alone doesn't count: one side has closed its camera, and the other
 * one has no way out for its own.
 */
const carriesVideo = ({ _pc }: Pick<RtcCall, '_pc'>): boolean =>
  (_pc?.getTransceivers() ?? []).some(({ currentDirection, direction, receiver, sender }) => {
    if (receiver.track.kind !== 'video' || !currentDirection) return false;
    const shows = currentDirection.startsWith('send') && sender.track?.readyState === 'live';
    return shows || (currentDirection.includes('recv') && direction === 'sendrecv');
  });

export function firstControllerState(props: CallProps): ControllerState {
  const { call, localMedia, outgoingMediaIsVideo, reconnectingCall, skipCountdown, videoMuted } = props;
  const isOffered = call ? call.getLocalStreams().some(hasVideo) || offersVideo(call) : outgoingMediaIsVideo;
  // Open media say how the user has answered, also before the screen is drawn.
  const isWanted = localMedia ? hasVideo(localMedia) : isOffered;
  const isVideo = call?.state === 'established' && call._pc ? carriesVideo(call) : isWanted;
  const asksForCamera =
    isVideo &&
    videoMuted &&
    call?.direction === 'incoming' &&
    !call._nuvraCameraPromptHandled &&
    !call._zrtpStrictNoVideo;
  return {
    callState: call?.state ?? null,
    address: call ? pstnWireUriToE164(call.remoteIdentity.uri, props.pstnRules) : props.targetUri,
    userStartedCall: reconnectingCall || skipCountdown || call !== null,
    audioOnly: !isVideo,
    forceAudioView: asksForCamera,
    incomingCameraPrompt: asksForCamera,
    upgrade: null,
    cameraInitiallyMuted: false,
    remoteUserAgent: call?._cdrRemoteUserAgent ?? null,
    failure: null,
  };
}
