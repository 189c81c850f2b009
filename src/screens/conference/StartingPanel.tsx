import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';

/** Shown while camera and microphone let the user wait. */
export const StartingPanel = ({
  cancel,
  isReconnecting,
}: {
  isReconnecting: boolean;
  cancel(): void;
}): ReactElement => (
  <View role="main" style={styles.screen}>
    <DialogCard
      title={isReconnecting ? 'Reconnecting…' : 'Starting conference…'}
      buttons={<DialogButton icon="phone-hangup" label="Cancel" destructive onPress={cancel} />}
    >
      {isReconnecting ? (
        <ActivityIndicator />
      ) : (
        <Text>
          Acquiring camera and microphone. If this takes more than a few seconds, the camera may be in use by another
          app.
        </Text>
      )}
    </DialogCard>
  </View>
);

const styles = StyleSheet.create({
  screen: { ...StyleSheet.absoluteFill, justifyContent: 'center', padding: 16, backgroundColor: '#101214' },
});
