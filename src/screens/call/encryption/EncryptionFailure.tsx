import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../../../core/ui/DialogButton';
import { useWindowEdges } from '../../../core/ui/windowEdges';
import type { EncryptionView } from './useEncryption';

interface EncryptionFailureProps {
  encryption: EncryptionView;
  /** Else the screen makes room for it. */
  isOver: boolean;
}

/** Stays until the user has decided, whatever else goes on. */
export function EncryptionFailure({ encryption, isOver }: EncryptionFailureProps): ReactElement | null {
  const { covered, outside } = useWindowEdges();
  if (!encryption.hasFailed) return null;
  const edges = {
    paddingTop: covered.top + 10,
    paddingLeft: covered.left + 16,
    paddingRight: covered.right + 16,
  };
  const place = isOver
    ? [styles.over, { top: -outside.top, left: -outside.left, right: -outside.right }]
    : { marginTop: -outside.top, marginLeft: -outside.left, marginRight: -outside.right };
  return (
    <View role="alert" style={[styles.banner, edges, place]}>
      <Text style={[styles.text, styles.title]}>End-to-end encryption failed</Text>
      <Text style={styles.text}>
        The zRTP key exchange did not complete. You set encryption to "mandatory" in Preferences, but the other party
        may not support it.
      </Text>
      <Text style={styles.text}>
        You can end the call now, or continue without end-to-end encryption. The call will still be encrypted between
        your phone and the NuvraServer relay (DTLS), but the relay can read the media.
      </Text>
      <View style={styles.buttons}>
        <DialogButton mode="text" label="Continue" textColor="#FFFFFF" onPress={encryption.goOnUnsealed} />
        <DialogButton label="End call" buttonColor="#FFFFFF" textColor="#B71C1C" onPress={encryption.endCall} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  banner: { gap: 6, paddingBottom: 8, backgroundColor: 'rgba(200, 30, 30, 0.95)' },
  over: { position: 'absolute', zIndex: 20 },
  title: { fontSize: 17, lineHeight: 23, fontWeight: 'bold' },
  text: { color: '#FFFFFF', fontSize: 14, lineHeight: 19 },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: 8 },
});
