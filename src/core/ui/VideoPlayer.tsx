import { type ReactElement, useContext } from 'react';
import { Modal, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useFileUrl } from './fileUrl';
import { RoundControl } from './RoundControl';
import { useBackButton } from './screen';

interface VideoPlayerProps {
  /** A file's path or address. */
  source: string;
  onClose(): void;
}

/** Over the whole screen, with the controls that people know. */
export function VideoPlayer({ onClose, source }: VideoPlayerProps): ReactElement {
  const { failed, isMissing, url } = useFileUrl(source);
  const insets = useContext(SafeAreaInsetsContext);
  useBackButton(true, onClose);
  return (
    <Modal animationType="slide" onRequestClose={onClose}>
      <View style={[styles.page, { paddingTop: insets?.top, paddingBottom: insets?.bottom }]}>
        {isMissing ? <Text style={styles.note}>This video cannot be played</Text> : null}
        {url && !isMissing ? (
          <video
            aria-label="Video"
            src={url}
            controls
            autoPlay
            playsInline
            onError={failed}
            style={{ width: '100%', height: '100%', objectFit: 'contain' }}
          />
        ) : null}
        <RoundControl
          icon="close"
          label="Close video"
          onPress={onClose}
          style={{ top: 12 + (insets?.top ?? 0), right: 12 }}
        />
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: 'black' },
  note: { color: 'white', fontSize: 16 },
});
