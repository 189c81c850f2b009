import type { ReactElement } from 'react';
import type { CallTimes } from '../../../calls/state';
import type { AnyCall } from '../../../nuvrartc/types';
import type { FollowedCall } from './useCallProgress';

/** What the bar shows. */
export interface OverlayFacts {
  call?: FollowedCall | null;
  callState?: CallTimes | null;
  remoteUri?: string;
  remoteDisplayName?: string | null;
  localMedia?: MediaStream | null;
  /** The user has accepted a call on the phone's own call screen, and it isn't here yet. */
  pushAcceptInProgress?: boolean;
  reconnectingCall?: boolean;
  terminatedReason?: string | null;
  /** Takes the place of the status. */
  systemMessage?: string | null;
  media?: 'audio' | 'video';
  availableAudioDevices?: readonly string[];
  selectedAudioDevice?: string | null;
  callHasVideo?: boolean;
  /** The own picture is on the screen. */
  enableMyVideo?: boolean;
  showUsage?: boolean;
  /** Behind the status, the bar also tells how the line of this call is. */
  figuresOf?: AnyCall | null;
  screenSharing?: boolean;
  remotePeerSharing?: boolean;
  screenRequestPending?: boolean;
  pointerMode?: boolean;
}

/** What can be done from the bar and its menu: what a screen doesn't give isn't offered there. */
export interface OverlayActions {
  goBackFunc?(): void;
  hangupCall(): void;
  selectAudioDevice?(type: string): void;
  showDtmfFunc?(): void;
  showMediaInfo?(): void;
  switchCallView?(): void;
  toggleMyVideo?(): void;
  swapVideo?(): void;
  toggleAspectRatio?(): void;
  toggleUsage?(): void;
  shareLocationFromCall?(): void;
  requestLocationFromCall?(): void;
  requestScreenShare?(): void;
  stopScreenShare?(): void;
  togglePointerMode?(): void;
}

export interface CallOverlayProps extends OverlayFacts, OverlayActions {
  show: boolean;
  /** Controls of the screen that have their place in the bar. */
  inlineButtons?: readonly ReactElement[];
}
