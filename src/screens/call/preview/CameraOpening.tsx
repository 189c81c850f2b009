import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { EdgeToEdge } from '../../../core/ui/windowEdges';
import { CallButton } from '../CallButton';
import { CallOverlay } from '../CallOverlay';
import type { CallScreenProps } from '../CallScreenProps';

/** The moment before the user sees the own picture. */
export function CameraOpening(props: CallScreenProps): ReactElement {
  const cancel = (): void => props.hangupCall('user_cancel_call');
  return (
    <EdgeToEdge style={styles.screen}>
      <CallOverlay {...props} show media="video" hangupCall={cancel} />
      <View style={styles.controls}>
        <CallButton icon="phone-hangup" label="Cancel" tone="hangup" size={54} onPress={cancel} />
      </View>
    </EdgeToEdge>
  );
}

const styles = StyleSheet.create({
  screen: { backgroundColor: 'black' },
  controls: { position: 'absolute', bottom: 50, alignSelf: 'center' },
});
