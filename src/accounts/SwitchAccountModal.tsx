import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from '../core/ui/Dialog';
import { DialogButton } from '../core/ui/DialogButton';
import { MiddleText } from '../core/ui/MiddleText';
import { useModalColors } from '../core/ui/paperTheme';
import { Separator } from '../core/ui/Separator';
import { phone } from '../platform/phone';
import { otherAccounts } from './signingIn/credentials';

export interface SwitchAccountModalProps {
  show: boolean;
  close(): void;
  onLogout(): void;
  onSwitch(address: string, password: string): void;
  accountId: string;
  accountPasswords?: Record<string, string> | null;
}

/** Before signing out: perhaps another account is what the user wants. */
export function SwitchAccountModal({
  show,
  close,
  onLogout,
  onSwitch,
  accountId,
  accountPasswords,
}: SwitchAccountModalProps): ReactElement {
  /** The dialog is gone before accounts and screens change under it. */
  const closeAndThen = (act: () => void): void => {
    close();
    phone.timers.after(0, act);
  };
  return (
    <Dialog
      visible={show}
      onBack={close}
      onBackdropPress={close}
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" onPress={close} />
          <DialogButton destructive icon="logout" label="Sign out" onPress={() => closeAndThen(() => onLogout())} />
        </>
      }
    >
      <View>
        <Text style={styles.centred}>You are signed in as</Text>
        <Text style={[styles.centred, styles.bold]}>{accountId}</Text>
      </View>
      <OtherAccounts
        accounts={otherAccounts(accountId, accountPasswords ?? {})}
        use={(address, password) => closeAndThen(() => onSwitch(address, password))}
      />
      <SignOutNote />
    </Dialog>
  );
}

interface OtherAccountsProps {
  accounts: [address: string, password: string][];
  use(address: string, password: string): void;
}

function OtherAccounts({ accounts, use }: OtherAccountsProps): ReactElement | null {
  if (accounts.length === 0) return null;
  return (
    <>
      <Separator />
      <Text style={styles.centred}>Switch to another account</Text>
      <View>
        {accounts.map(([address, password]) => (
          <View key={address} style={styles.row}>
            <MiddleText style={styles.address}>{address}</MiddleText>
            <DialogButton
              compact
              icon="account-switch"
              label="Switch"
              accessibilityLabel={`Switch to ${address}`}
              onPress={() => use(address, password)}
            />
          </View>
        ))}
      </View>
      <Separator />
    </>
  );
}

function SignOutNote(): ReactElement {
  const { textSecondary } = useModalColors();
  return (
    <Text style={[styles.note, { color: textSecondary }]}>
      If you sign out you will not be reachable on this device. Push notifications will be silenced too. Your messages
      and your password stay on this device.
    </Text>
  );
}

const styles = StyleSheet.create({
  centred: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  bold: { fontSize: 18, lineHeight: 26, fontWeight: 'bold' },
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12, paddingVertical: 4 },
  address: { fontSize: 16 },
  note: { fontSize: 14, lineHeight: 20, fontStyle: 'italic', textAlign: 'center' },
});
