import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { AudioRoutePicker } from '../AudioRoutePicker';
import { CallButton } from '../CallButton';
import { MuteButton } from '../MuteButton';
import type { AudioCallView } from './AudioCallView';
import { type AudioCallButton, offeredButtons } from './offeredButtons';
import { InfoButtonPlace, RecordButtonPlace } from './places';

const drawn: Record<AudioCallButton, (view: AudioCallView) => ReactElement | null> = {
  chat: ({ goBackFunc }) => <CallButton icon="chat" label="Chat" tone="chat" onPress={goBackFunc} />,
  mute: ({ call, muted, toggleMute }) => <MuteButton call={call} muted={muted} toggleMute={toggleMute} />,
  route: (view) => (
    <AudioRoutePicker
      switchesAtOnce
      routes={view.availableAudioDevices}
      selected={view.selectedAudioDevice}
      isOpen={view.routesOpen}
      setOpen={view.setRoutesOpen}
      select={view.selectAudioDevice}
    />
  ),
  record: RecordButtonPlace,
  info: InfoButtonPlace,
  keypad: ({ showKeypad }) => <CallButton icon="dialpad" label="Dialpad" onPress={showKeypad} />,
  video: ({ callHasVideo, startVideo, switchCallView }) => (
    <CallButton
      icon={callHasVideo ? 'video' : 'video-outline'}
      label={callHasVideo ? 'Switch to video view' : 'Add video'}
      onPress={callHasVideo ? switchCallView : startVideo}
    />
  ),
  hangup: ({ hangupCall }) => (
    <CallButton icon="phone-hangup" label="Hangup" tone="hangup" onPress={() => hangupCall('user_hangup_call')} />
  ),
  cancel: ({ hangupCall }) => (
    <CallButton icon="phone-hangup" label="Cancel" tone="hangup" onPress={() => hangupCall('user_cancel_call')} />
  ),
};

/** Of a button, of the room between two, and of that beside them, in points. */
const SIZE = 48;
const GAP = 14;
const EDGE = 8;

/** The red button stands apart, so that nobody hangs up by a slip of the finger. */
export function ButtonBar({ view }: { view: AudioCallView }): ReactElement {
  const { availableAudioDevices, call, callContact, form, reconnectingCall, recording, remoteUri, state } = view;
  const offered = offeredButtons({
    state,
    remoteUri,
    reconnecting: reconnectingCall,
    contact: callContact,
    canShowVideo: call !== null,
    form,
    isRecorded: recording.phase !== 'idle',
  });
  const buttons = offered.filter((button) => button !== 'route' || availableAudioDevices.length > 1);
  const apart = buttons.length > 1 ? (form === 'folded' ? 10 : 16) : 0;
  const maxWidth = buttons.length * (SIZE + GAP) - GAP + apart + 2 * EDGE;
  const [last] = buttons.slice(-1) as [AudioCallButton];
  const End = drawn[last];
  return (
    <View role="toolbar" aria-label="Call" style={[styles.bar, { maxWidth, bottom: form === 'flat' ? 16 : 28 }]}>
      {buttons.slice(0, -1).map((button) => {
        const Button = drawn[button];
        return <Button key={button} {...view} />;
      })}
      <View style={{ marginLeft: apart }}>
        <End {...view} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    position: 'absolute',
    zIndex: 5,
    left: 0,
    right: 0,
    flexDirection: 'row',
    // On a narrow phone they move together.
    justifyContent: 'space-between',
    marginHorizontal: 'auto',
    paddingHorizontal: EDGE,
  },
});
