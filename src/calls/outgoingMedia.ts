/** With what a call starts. */
export type OutgoingCallOptions = {
  audio: boolean;
  /** Becomes false when the user refuses the camera. */
  video: boolean;
  /** The call's id; without one, a new one is made. */
  callUUID?: string;
  /** A lost call is placed again. */
  reconnect?: boolean;
  /** Nobody is asked again, and no countdown runs. */
  skipCountdown?: boolean;
  /** As the user had it in the call, or the conference, that goes on here. */
  muted?: boolean;
  cameraOff?: boolean;
};

/** With what a conference starts. */
export type OutgoingConferenceOptions = OutgoingCallOptions & {
  participants?: string[];
  skipHistory?: boolean;
  /** The user was invited: the inviter's chat shows while the room opens. */
  acceptedInvite?: boolean;
  /** The invitation offers video: the user decides about the own camera. */
  promptCamera?: boolean;
};
