import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { useWindowEdges } from '../../core/ui/windowEdges';
import { AudioRoutePicker } from '../call/AudioRoutePicker';
import { CallButton } from '../call/CallButton';
import { PickerMenu } from '../call/PickerMenu';
import { cameraMenu } from './cameraMenu';
import { PulsingView } from './PulsingView';
import type { RoomScreen } from './RoomScreen';

interface ControlsProps {
  screen: RoomScreen;
  size: number;
  opens: 'above' | 'below';
}

/** Each press leaves its line in the chat, so that others know why somebody went silent. */
function toggleMicrophone({ call, muted, toggleMute, visit }: RoomScreen): void {
  visit.chat.note(muted ? 'You unmuted your microphone' : 'You muted your microphone');
  toggleMute(call.id, !muted);
}

const MuteControl = ({ screen, size }: ControlsProps): ReactElement => (
  <PulsingView active={screen.muted}>
    <CallButton
      icon={screen.muted ? 'microphone-off' : 'microphone'}
      label="Mute/unmute audio"
      tone={screen.muted ? 'hangup' : 'plain'}
      isOn={screen.muted}
      size={size}
      onPress={() => toggleMicrophone(screen)}
    />
  </PulsingView>
);

const RouteControl = ({ opens, screen, size }: ControlsProps): ReactElement => (
  <AudioRoutePicker
    switchesAtOnce
    routes={screen.availableAudioDevices}
    selected={screen.selectedAudioDevice}
    size={size}
    isOpen={screen.opened === 'routes'}
    setOpen={(isOpen) => screen.open(isOpen ? 'routes' : null)}
    opens={opens}
    select={screen.selectAudioDevice}
  />
);

function CameraControl({ opens, screen, size }: ControlsProps): ReactElement | null {
  const { open, opened, stage, visit } = screen;
  if (!visit.camera) return null;
  return (
    <PickerMenu
      icon="video"
      label="Camera"
      size={size}
      isCrossed={!visit.wantsCamera}
      entries={cameraMenu({
        visit,
        hasOthers: stage.others.length > 0,
        toggleFit: () => stage.toggleFit(),
        floats: stage.floats,
        toggleFloats: () => stage.toggleFloats(),
      })}
      isOpen={opened === 'camera'}
      setOpen={(isOpen) => open(isOpen ? 'camera' : null)}
      opens={opens}
    />
  );
}

/** The red button stands apart, so that nobody leaves by a slip of the finger. */
const LeaveControl = ({ screen, size }: ControlsProps): ReactElement => (
  <View style={styles.apart}>
    <CallButton icon="phone-hangup" label="Leave conference" tone="hangup" size={size} onPress={screen.hangup} />
  </View>
);

/** What can be done in every view, and in the video view about the pictures. */
export function Controls(props: ControlsProps): ReactElement {
  const { open, stage, visit } = props.screen;
  const isVideo = visit.view === 'video';
  return (
    <>
      {isVideo && visit.camera && stage.filmed.length > 1 ? (
        <CallButton icon="account-multiple" label="Speaker layout" size={props.size} onPress={() => open('speakers')} />
      ) : null}
      {isVideo ? <CameraControl {...props} /> : null}
      <RouteControl {...props} />
      <MuteControl {...props} />
      <LeaveControl {...props} />
    </>
  );
}

export const buttonSize = ({ isTablet }: Pick<RoomScreen, 'isTablet'>): number => (isTablet ? 60 : 48);
/** From the lower edge. */
export const BUTTONS_BOTTOM = 28;

/** Over the lower edge of an upright screen. */
export function ControlBar({ screen }: { screen: RoomScreen }): ReactElement {
  const { covered } = useWindowEdges();
  return (
    <View role="toolbar" aria-label="Conference" style={[styles.bar, { bottom: covered.bottom + BUTTONS_BOTTOM }]}>
      <Controls screen={screen} size={buttonSize(screen)} opens="above" />
    </View>
  );
}

/** On a phone on its side, the header has room for them. */
export const ControlsInBar = ({ screen }: { screen: RoomScreen }): ReactElement => (
  <View role="toolbar" aria-label="Conference" style={styles.inBar}>
    <Controls screen={screen} size={40} opens="below" />
  </View>
);

const styles = StyleSheet.create({
  apart: { marginLeft: 16 },
  bar: {
    position: 'absolute',
    zIndex: 11,
    left: 0,
    right: 0,
    flexDirection: 'row',
    justifyContent: 'center',
    columnGap: 14,
    pointerEvents: 'box-none',
  },
  inBar: { flexDirection: 'row', columnGap: 10, marginRight: 16 },
});
