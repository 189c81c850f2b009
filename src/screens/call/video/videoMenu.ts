/*
 * Builds the entries of the video menu from the facts passed in. It keeps no state of its own:
 * what an entry does when chosen is a call back into those facts.
 */
import type { IconName } from '../../../core/ui/icons';
import type { Facing } from '../../../calls/camera';
import type { PickerEntry } from '../PickerMenu';
import { cameras } from '../preview/CameraMenu';

export interface VideoMenuFacts {
  isMuted: boolean;
  facing: Facing;
  enableMyVideo: boolean;
  selectCamera(facing: Facing): void;
  toggleVideoMute(): void;
  toggleMyVideo(): void;
  swapVideo(): void;
  toggleAspectRatio(): void;
  selectScreenShare(): void;
}

/** What can be done about the pictures of a call, from top to bottom. */
export function videoMenu(facts: VideoMenuFacts): PickerEntry[] {
  const { enableMyVideo, facing, isMuted } = facts;
  // The label is the key as well, so no two entries may share one.
  const entry = (label: string, icon: IconName, action: () => void): PickerEntry => ({
    key: label,
    label,
    icon,
    action,
  });
  // While the video runs, the camera in use is left out; when it is muted, that one is offered
  // too, and the entries in live are not.
  const offered = cameras
    .filter((camera) => isMuted || camera.facing !== facing)
    .map((camera) => entry(camera.label, camera.icon, () => facts.selectCamera(camera.facing)));
  const live = [
    entry('Stop video', 'video-off', facts.toggleVideoMute),
    enableMyVideo
      ? entry('Hide mirror', 'eye-off', facts.toggleMyVideo)
      : entry('Show mirror', 'eye', facts.toggleMyVideo),
    entry('Swap video', 'camera-switch', facts.swapVideo),
    entry('Aspect ratio', 'aspect-ratio', facts.toggleAspectRatio),
  ];
  return [...offered, ...(isMuted ? [] : live), entry('Share screen', 'monitor-share', facts.selectScreenShare)];
}
