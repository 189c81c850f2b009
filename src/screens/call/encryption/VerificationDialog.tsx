import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import type { Contact } from '../../../contacts/contact';
import { Dialog } from '../../../core/ui/Dialog';
import { DialogButton } from '../../../core/ui/DialogButton';
import { fixedWidthFont } from '../../../core/ui/fixedWidthFont';
import { useModalColors } from '../../../core/ui/paperTheme';
import { formatVerifiedTimestamp } from '../../../media_security/formats';
import { BarButton } from '../../bar/BarButton';
import type { EncryptionView } from './useEncryption';

interface VerificationDialogProps {
  encryption: EncryptionView;
  contact: Contact | null;
  /** "the other party", or their name. */
  peer: string;
  isFolded?: boolean;
  hasCloseButton?: boolean;
  /** What else a changed key can mean. */
  explainsChange?: boolean;
}

/** Both people read these signs to each other: nothing else may catch the eye. */
export function VerificationDialog(props: VerificationDialogProps): ReactElement {
  const { encryption, hasCloseButton = false, isFolded = false, peer } = props;
  const { close, confirm, open, reset } = encryption;
  const sas = encryption.agreement?.sas;
  const size = isFolded ? small : large;
  return (
    <Dialog
      visible={open === 'comparison'}
      title="Verify zRTP encryption"
      onBack={close}
      onBackdropPress={close}
      style={styles.card}
      header={hasCloseButton ? <CloseButton close={close} /> : null}
      buttons={
        <View style={styles.buttons}>
          <DialogButton mode="outlined" label="Reset" onPress={reset} />
          <DialogButton label="Confirm" disabled={!sas} onPress={confirm} />
        </View>
      }
    >
      <Text style={styles.text}>Compare these with {peer}. Both parties must show the same letters AND emojis.</Text>
      {sas ? (
        <View style={styles.signs}>
          <Text selectable aria-label={sas.chars.split('').join(' ')} style={[styles.letters, size.letters]}>
            {sas.chars}
          </Text>
          <Text style={[styles.emojis, size.emojis]}>{sas.emojis}</Text>
        </View>
      ) : (
        <Text style={styles.text}>Waiting for handshake to complete…</Text>
      )}
      <Earlier {...props} />
      <Devices encryption={encryption} />
    </Dialog>
  );
}

const CloseButton = ({ close }: { close(): void }): ReactElement => {
  const { textSecondary } = useModalColors();
  return (
    <View style={styles.close}>
      <BarButton icon="close" label="Close" size={24} color={textSecondary} onPress={close} />
    </View>
  );
};

/** What the two people have found when they compared last. */
function Earlier({ contact, encryption: { status }, explainsChange }: VerificationDialogProps): ReactElement | null {
  const { danger, isDark } = useModalColors();
  const record = contact?.localProperties?.zrtp;
  if (!record) return null;
  const time = formatVerifiedTimestamp(record.verifiedAt);
  if (status === 'verified' && time)
    return <Text style={[styles.text, { color: isDark ? '#81C784' : '#1B7A3A' }]}>✓ Verified on {time}</Text>;
  if (status !== 'mismatch') return null;
  return (
    <Text style={[styles.text, { color: danger }]}>
      ⚠ The other party's identity key has changed since the last verification on {time}.{' '}
      {explainsChange ? 'They may have reinstalled — or this could be a MITM. ' : ''}Re-verify carefully before tapping
      Confirm.
    </Text>
  );
}

/** For whoever helps a user. */
function Devices({ encryption: { agreement } }: Pick<VerificationDialogProps, 'encryption'>): ReactElement | null {
  const { textSecondary } = useModalColors();
  if (!agreement) return null;
  const { continuityState, localDeviceId, negotiatedVersion, peerDeviceId } = agreement;
  const short = (id: string | null): string => (id || '<none>').slice(0, 16);
  const small = [styles.small, { color: textSecondary }];
  return (
    <View>
      <Text style={small}>
        Nuvra-ZRTP v{negotiatedVersion} · {continuityState}
      </Text>
      <Text style={[small, fixedWidthFont()]}>
        {`this device: ${short(localDeviceId)}\npeer: ${short(peerDeviceId)}`}
      </Text>
    </View>
  );
}

const large = StyleSheet.create({
  letters: { fontSize: 36, lineHeight: 44 },
  emojis: { fontSize: 32, lineHeight: 42 },
});
const small = StyleSheet.create({
  letters: { fontSize: 26, lineHeight: 32 },
  emojis: { fontSize: 22, lineHeight: 30 },
});
const styles = StyleSheet.create({
  card: { maxWidth: 440 },
  /** As far out as it can be: on a small phone the title comes near. */
  close: { position: 'absolute', zIndex: 1, top: 0, right: -6 },
  text: { fontSize: 15, lineHeight: 21, textAlign: 'center' },
  signs: { alignItems: 'center', paddingVertical: 4 },
  // The space after the last sign would move them out of the middle.
  letters: { marginRight: -8, fontWeight: 'bold', letterSpacing: 8, textAlign: 'center' },
  emojis: { marginRight: -6, letterSpacing: 6, textAlign: 'center' },
  small: { fontSize: 11, lineHeight: 16, textAlign: 'center' },
  buttons: { width: '100%', flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', gap: 8 },
});
