import { type ReactElement, useEffect, useState } from 'react';
import { MenuCloser } from '../../core/ui/MenuCloser';
import type { RoomView } from '../../conference/visit/RoomVisit';
import { useModalColors } from '../../core/ui/paperTheme';
import { EdgeToEdge } from '../../core/ui/windowEdges';
import { timestampedLog } from '../../foundation/log';
import { phone } from '../../platform/phone';
import { useScreenOn } from '../call/useScreenOn';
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
  useEffect(() => logSoundAfterwards, []);
  const { filmed, others } = stage;
  useCountLog(filmed.length, others.length);
  // What was said there in earlier conferences, and the phone's photos, are for who can unlock it.
  const view = props.isAboveLock && visit.view === 'chat' ? 'audio' : visit.view;
  const isVideo = view === 'video';
  const hasMenu = opened === 'camera' || opened === 'routes';
  const fullScreen = useFullScreen({
    ...props,
    isPossible: isVideo && others.length > 0,
    newestAt: Math.max(0, ...others.map(({ id }) => visit.joinedAt.get(id) ?? 0)),
  });
  const screen: RoomScreen = { ...props, ...fullScreen, stage, opened, open, mirrorPlace, moveMirror };
  const { background } = useModalColors();
  const hasBars = !fullScreen.isFullScreen;
  const View = views[view];
  return (
    <EdgeToEdge aria-label="Conference" style={{ backgroundColor: isVideo ? 'black' : background }}>
      <View screen={screen} />
      {hasMenu ? <MenuCloser zIndex={9} close={() => open(null)} /> : null}
      {hasBars ? (
        <ConferenceHeader screen={screen}>{isLandscape ? <ControlsInBar screen={screen} /> : null}</ConferenceHeader>
      ) : null}
      {hasBars && !isLandscape && view !== 'chat' ? <ControlBar screen={screen} /> : null}
      <CameraQuestion screen={screen} />
      <SpeakerSelectionModal screen={screen} />
      <LinkPlace {...screen} />
      <RecordingPlace {...screen} />
    </EdgeToEdge>
  );
}

/** Whoever reads the log of a room without pictures wants to know who could have sent one. */
const useCountLog = (filmed: number, others: number): void =>
  useEffect(() => {
    console.log(
      `[conference] video participants (remote, excluding bridges/audio-only): ${filmed}`,
      `total participants in state (excluding bridge): ${others}`,
    );
  }, [filmed, others]);

/** Some Android phones stay in the mode of a call, and play music through the earpiece. */
function logSoundAfterwards(): void {
  const { AudioRouteModule: sound } = phone.modules;
  if (phone.device.os !== 'android' || !sound) return;
  const log = (when: string) => (): void =>
    void sound.getAudioModeName().then(
      (mode) => timestampedLog(`[audio-mode] ConferenceBox ${when}:`, mode),
      (error: Error) => timestampedLog(`[audio-mode] ConferenceBox ${when}: lookup failed`, error.message),
    );
  log('unmount')();
  phone.timers.after(500, log('unmount +500ms'));
  phone.timers.after(1500, log('unmount +1500ms'));
}
