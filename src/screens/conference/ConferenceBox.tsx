import { type ReactElement, useEffect, useState } from 'react';
import { MenuCloser } from '../../core/ui/MenuCloser';
import { isBridge } from '../../conference/visit/roomPeople';
import type { RoomView } from '../../conference/visit/RoomVisit';
import { useModalColors } from '../../core/ui/paperTheme';
import { EdgeToEdge } from '../../core/ui/windowEdges';
import { phone } from '../../platform/phone';
import type { Point } from '../call/video/zoom';
import { AudioView } from './AudioView';
import { CameraQuestion } from './CameraQuestion';
import { ChatView } from './ChatView';
import { ConferenceHeader } from './ConferenceHeader';
import type { ConferenceBoxProps } from './ConferenceProps';
import { ControlBar, ControlsInBar } from './controls';
import { LinkPlace, RecordingPlace } from './places';
import type { OpenPart, RoomScreen } from './RoomScreen';
import { SpeakerSelectionModal } from './SpeakerSelectionModal';
import { useFullScreen } from './useFullScreen';
import { useStage } from './useRoomNews';
import { VideoView } from './VideoView';

const views: Record<RoomView, (given: { screen: RoomScreen }) => ReactElement> = {
  chat: ChatView,
  audio: AudioView,
  video: VideoView,
};

/** The room where the user is, in one of its three views. */
export function ConferenceBox(props: ConferenceBoxProps): ReactElement {
  const { isLandscape, visit } = props;
  const stage = useStage(props);
  const [opened, open] = useState<OpenPart | null>(null);
  const [mirrorPlace, moveMirror] = useState<Point | null>(null);
  useScreenOn();
  const people = stage.people.list.filter((one) => !isBridge(one));
  const isVideo = visit.view === 'video';
  const fullScreen = useFullScreen({
    ...props,
    isPossible: isVideo && people.length > 0,
    newestAt: Math.max(0, ...people.map(({ id }) => visit.joinedAt.get(id) ?? 0)),
  });
  const screen: RoomScreen = { ...props, ...fullScreen, stage, opened, open, mirrorPlace, moveMirror };
  const { background } = useModalColors();
  const hasBars = !fullScreen.isFullScreen;
  const View = views[visit.view];
  const hasMenu = opened === 'camera' || opened === 'routes';
  return (
    <EdgeToEdge aria-label="Conference" style={{ backgroundColor: isVideo ? 'black' : background }}>
      <View screen={screen} />
      {hasMenu ? <MenuCloser zIndex={9} close={() => open(null)} /> : null}
      {hasBars ? (
        <ConferenceHeader screen={screen}>{isLandscape ? <ControlsInBar screen={screen} /> : null}</ConferenceHeader>
      ) : null}
      {hasBars && !isLandscape && visit.view !== 'chat' ? <ControlBar screen={screen} /> : null}
      <CameraQuestion screen={screen} />
      <SpeakerSelectionModal screen={screen} />
      <LinkPlace {...screen} />
      <RecordingPlace {...screen} />
    </EdgeToEdge>
  );
}

function useScreenOn(): void {
  useEffect(() => {
    phone.callAudio.keepScreenOn(true);
    return () => phone.callAudio.keepScreenOn(false);
  }, []);
}
