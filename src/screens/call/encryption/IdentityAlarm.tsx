import type { ReactElement } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from '../../../core/ui/Dialog';
import { DialogButton } from '../../../core/ui/DialogButton';
import { useModalColors } from '../../../core/ui/paperTheme';
import type { EncryptionView } from './useEncryption';

/** Nobody gets past it by accident: only its buttons close it. */
export const IdentityAlarm = ({ encryption }: { encryption: EncryptionView }): ReactElement => (
  <Dialog
    visible={encryption.open === 'alarm'}
    onBack={() => undefined}
    style={styles.card}
    buttons={
      <>
        <DialogButton mode="outlined" destructive label="End call" onPress={encryption.endCall} />
        <DialogButton label="I understand" onPress={encryption.acknowledge} />
      </>
    }
  >
    <Title />
    <Text style={styles.text}>The other party's identity key has changed since your last verified call with them.</Text>
    <Text style={styles.text}>
      This may mean they reinstalled the app, OR someone is impersonating them in a man-in-the-middle attack.
    </Text>
    <Text style={styles.text}>
      Verify in person or through a trusted channel before continuing the conversation. Tap the lock icon to re-check
      the SAS.
    </Text>
  </Dialog>
);

const Title = (): ReactElement => (
  <Text role="heading" style={[styles.title, { color: useModalColors().danger }]}>
    ⚠ Identity key changed
  </Text>
);

const styles = StyleSheet.create({
  card: { maxWidth: 440 },
  title: { fontSize: 22, lineHeight: 28, fontWeight: 'bold', textAlign: 'center' },
  text: { fontSize: 15, lineHeight: 21 },
});
