import type { ReactElement } from 'react';
import type { Area } from '../call/video/useDragged';
import { FloatingPanel } from './floatingPanels';
import { hasMirror, MIRROR_SIZE, Mirror } from './Mirror';
import type { RoomScreen } from './RoomScreen';

/** Where the mirror has no place of its own, people push it out of the way. */
export const FloatingMirror = ({ area, screen }: { area: Area; screen: RoomScreen }): ReactElement | null =>
  hasMirror(screen) ? (
    <FloatingPanel
      label="Own picture"
      area={area}
      size={MIRROR_SIZE}
      slip={5}
      corner="right"
      place={screen.mirrorPlace}
      setPlace={screen.moveMirror}
    >
      <Mirror screen={screen} />
    </FloatingPanel>
  ) : null;
