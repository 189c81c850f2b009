import { type ReactElement, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { fixedWidthFont } from '../../core/ui/fixedWidthFont';
import { modalContentStyles } from '../../core/ui/modalStyles';
import { useModalColors } from '../../core/ui/paperTheme';
import { copyToClipboard } from '../../foundation/texts';
import { pgpKeyIds } from '../../keys/armour';
import type { Contact } from '../../contacts/contact';
import { CornerPicture } from './ContactPicture';

export function publicKeyId(armour: string): string | undefined {
  const keys = pgpKeyIds(armour);
  return (keys.find(({ type }) => type === 'primary') ?? keys[0])?.keyId;
}

export interface PublicKeyFaceProps {
  close(): void;
  publicKey: string;
  /** Whose key it is. */
  uri: string;
  contact: Contact | null;
  /** Absent for the user's own key, which nobody removes here. */
  deletePublicKey?: ((address: string) => unknown) | undefined;
}

/** Shows a public key as it is handed on. */
export function PublicKeyFace({ close, contact, deletePublicKey, publicKey, uri }: PublicKeyFaceProps): ReactElement {
  const [isArmed, setArmed] = useState(false);
  const { divider, isDark, textSecondary } = useModalColors();

  function copy(): void {
    copyToClipboard(publicKey);
    close();
  }
  function remove(): void {
    setArmed(!isArmed);
    if (!isArmed) return;
    deletePublicKey?.(uri);
    close();
  }
  return (
    <DialogCard
      title="Public key"
      corner={contact ? <CornerPicture contact={contact} /> : null}
      buttons={
        <>
          <DialogButton icon="content-copy" label="Copy" disabled={isArmed} onPress={copy} />
          {deletePublicKey ? (
            <DialogButton
              destructive
              mode={isArmed ? 'contained' : 'outlined'}
              icon="delete"
              label={isArmed ? 'Tap to confirm' : 'Delete'}
              onPress={remove}
            />
          ) : null}
          <Text style={[modalContentStyles.small, styles.id, { color: textSecondary }]}>
            Key ID: {publicKeyId(publicKey)}
          </Text>
        </>
      }
    >
      <Text numberOfLines={1} style={styles.address}>
        {uri}
      </Text>
      <View style={[styles.box, { borderColor: isDark ? textSecondary : divider }]}>
        <ScrollView>
          <ScrollView horizontal>
            <Text selectable style={[styles.key, fixedWidthFont()]}>
              {publicKey}
            </Text>
          </ScrollView>
        </ScrollView>
      </View>
    </DialogCard>
  );
}

const styles = StyleSheet.create({
  address: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  box: { height: 300, borderWidth: 1, borderRadius: 6 },
  key: { padding: 8, fontSize: 10, lineHeight: 12, letterSpacing: 0 },
  id: { width: '100%', textAlign: 'right' },
});
