import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { EdgeToEdge } from '../../core/ui/windowEdges';
import { StreamView } from '../../core/ui/StreamView';
import { UserIcon } from '../contacts/UserIcon';
import { CallButton } from './CallButton';
import { CallOverlay } from './CallOverlay';
import type { CallScreenProps } from './CallScreenProps';

export interface VideoBoxProps extends CallScreenProps {
  /** The other side has added video: the own camera shows nothing until the user wants it. */
  cameraInitiallyMuted: boolean;
}

/** The other side's picture, as large as the screen. */
export function VideoBox(props: VideoBoxProps): ReactElement {
  const hangUp = (): void => props.hangupCall('user_hangup_call');
  const pictures = props.call?.getRemoteStreams().filter((stream) => stream.getVideoTracks().length > 0);
  return (
    <EdgeToEdge style={styles.screen}>
      <View style={styles.peer}>
        <UserIcon
          size={160}
          identity={{ uri: props.remoteUri, name: props.remoteDisplayName ?? '', photo: props.photo }}
        />
      </View>
      {/* Shows nothing of its own until the first picture comes. */}
      <View style={StyleSheet.absoluteFill}>
        <StreamView stream={pictures?.at(-1) ?? null} />
      </View>
      <CallOverlay {...props} show media="video" hangupCall={hangUp} />
      <View style={styles.controls}>
        <CallButton icon="phone-hangup" label="Hangup" tone="hangup" size={60} onPress={hangUp} />
      </View>
    </EdgeToEdge>
  );
}

const styles = StyleSheet.create({
  screen: { backgroundColor: 'black' },
  peer: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  controls: { position: 'absolute', bottom: 40, alignSelf: 'center' },
});
