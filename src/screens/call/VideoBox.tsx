import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { StreamView } from '../../core/ui/StreamView';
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
    <View role="main" style={styles.screen}>
      <StreamView stream={pictures?.at(-1) ?? null} />
      <CallOverlay {...props} show media="video" hangupCall={hangUp} />
      <View style={styles.controls}>
        <CallButton icon="phone-hangup" label="Hangup" tone="hangup" size={60} onPress={hangUp} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { ...StyleSheet.absoluteFill, backgroundColor: 'black' },
  controls: { position: 'absolute', bottom: 40, alignSelf: 'center' },
});
