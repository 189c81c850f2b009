import type { ReactElement } from 'react';
import type { IconName } from '../../../core/ui/icons';
import type { Facing } from '../../../calls/camera';
import { type PickerEntry, PickerMenu } from '../PickerMenu';
import type { OwnCamera } from './useOwnCamera';

export interface CameraMenuProps {
  camera: OwnCamera;
  size: number;
  isOpen: boolean;
  setOpen(open: boolean): void;
}

export const cameras: { facing: Facing; label: string; icon: IconName }[] = [
  { facing: 'front', label: 'Front camera', icon: 'camera-front' },
  { facing: 'back', label: 'Back camera', icon: 'camera-rear' },
];

/** Which camera the others see, and whether they see it. */
export function CameraMenu({ camera, isOpen, setOpen, size }: CameraMenuProps): ReactElement {
  const { facing, isMuted, select, toggleMuted } = camera;
  const entries: PickerEntry[] = [
    ...cameras
      .filter((other) => isMuted || other.facing !== facing)
      .map((other) => ({ ...other, key: other.facing, action: () => select(other.facing) })),
    {
      key: 'mute',
      label: isMuted ? 'Start video' : 'Stop video',
      icon: isMuted ? 'video' : 'video-off',
      action: toggleMuted,
    },
  ];
  return (
    <PickerMenu
      icon="video"
      label="Camera"
      size={size}
      isCrossed={isMuted}
      entries={entries}
      isOpen={isOpen}
      setOpen={setOpen}
    />
  );
}
