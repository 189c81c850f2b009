import type { RoomVisit } from '../../conference/visit/RoomVisit';
import type { IconName } from '../../core/ui/icons';
import { type Facing, facingOf } from '../../calls/camera';
import type { PickerEntry } from '../call/PickerMenu';

export interface CameraMenuOptions {
  visit: RoomVisit;
  /** Without others there is no mirror to hide. */
  hasOthers: boolean;
  toggleFit(): void;
  /** The own picture lies over the others', and not among them. */
  floats: boolean;
  toggleFloats(): void;
}

/** What can be done about the pictures: the user's own first. */
export function cameraMenu(options: CameraMenuOptions): PickerEntry[] {
  const { floats, hasOthers, toggleFit, toggleFloats, visit } = options;
  const { camera, showsMyself, wantsCamera } = visit;
  const facing = facingOf(camera);
  const cameras: [Facing, IconName, string][] = [
    ['front', 'camera-front', 'Front camera'],
    ['back', 'camera-rear', 'Back camera'],
  ];
  const own: PickerEntry[] = cameras
    .filter(([side]) => !wantsCamera || side !== facing)
    .map(([side, icon, label]) => ({ key: side, icon, label, action: () => chooseCamera(visit, side) }));
  const grid: PickerEntry = {
    key: 'grid',
    icon: 'grid',
    label: floats ? 'Grid layout' : '3-up layout',
    action: toggleFloats,
  };
  return [
    ...own,
    wantsCamera
      ? { key: 'stop', icon: 'video-off', label: 'Stop video', action: () => visit.wantCamera(false) }
      : { key: 'start', icon: 'video', label: 'Start video', action: () => visit.wantCamera(true) },
    {
      key: 'mirror',
      icon: showsMyself ? 'eye-off' : 'eye',
      label: showsMyself ? 'Hide mirror' : 'Show mirror',
      isDisabled: !hasOthers,
      action: () => visit.setShowsMyself(!showsMyself),
    },
    {
      key: 'fit',
      icon: 'aspect-ratio',
      label: 'Aspect ratio',
      action: toggleFit,
    },
    ...(hasOthers ? [grid] : []),
  ];
}

export function chooseCamera(visit: RoomVisit, side: Facing): void {
  if (!visit.wantsCamera) visit.wantCamera(true);
  if (side !== facingOf(visit.camera)) visit.camera?._switchCamera?.();
}

export const swapCameras = (visit: RoomVisit): void => visit.camera?._switchCamera?.();
