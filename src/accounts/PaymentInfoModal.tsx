import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from '../core/ui/Dialog';
import { DialogButton } from '../core/ui/DialogButton';
import { useModalColors } from '../core/ui/paperTheme';
import { TextLink } from '../core/ui/TextLink';
import { phone } from '../platform/phone';
import { fixedWidthFont } from '../core/ui/fixedWidthFont';
import { open } from './pages';
import { formatKey, formatValue, isPaymentNumber, type PaymentAccount, paymentText } from './paymentDetails';

const texts = {
  donate: {
    title: 'Donate',
    introduction: 'Tesmo is free software. To help further development you can make a donation to its developers:',
  },
  credit: {
    title: 'Payment required',
    introduction:
      'Calling to telephone numbers is not free of charge. To add credit to your account, make a bank transfer of at least 20 USD / EUR to:',
  },
};

export interface PaymentInfoModalProps {
  show?: boolean;
  close(): void;
  reason?: string;
  paymentAccounts?: PaymentAccount[] | null;
}

/** Where to send money, for a donation or for call credit. */
export function PaymentInfoModal({
  show = false,
  close,
  reason,
  paymentAccounts,
}: PaymentInfoModalProps): ReactElement {
  const accounts = paymentAccounts ?? [];
  const isForCredit = reason === 'credit';
  const { title, introduction } = texts[isForCredit ? 'credit' : 'donate'];
  return (
    <Dialog
      visible={show}
      title={title}
      onBack={close}
      onBackdropPress={close}
      buttons={
        <>
          <DialogButton mode="outlined" label="Close" onPress={close} />
          <DialogButton
            icon="content-copy"
            label="Copy details"
            disabled={accounts.length === 0}
            onPress={() => phone.sharing.copyText(paymentText(accounts))}
          />
        </>
      }
    >
      <Text style={styles.text}>{introduction}</Text>
      {accounts.length > 0 ? (
        accounts.map((account, place) => <AccountDetails key={place} account={account} />)
      ) : (
        <NothingConfigured />
      )}
      {isForCredit ? (
        <View>
          <Text style={styles.text}>Email the payment receipt with your Tesmo account in the subject to:</Text>
          <TextLink onPress={emailBilling}>{phone.deployment.billingAddress}</TextLink>
        </View>
      ) : null}
    </Dialog>
  );
}

function emailBilling(): void {
  const subject = encodeURIComponent('Tesmo payment receipt — account: ');
  const body = encodeURIComponent('Please find attached my bank transfer receipt.\n');
  open(`mailto:${phone.deployment.billingAddress}?subject=${subject}&body=${body}`);
}

function AccountDetails({ account }: { account: PaymentAccount }): ReactElement {
  const { panel, textSecondary } = useModalColors();
  return (
    <View style={[styles.account, { backgroundColor: panel }]}>
      {Object.entries(account).map(([name, value]) => (
        <View key={name} style={styles.row}>
          <Text style={[styles.label, { color: textSecondary }]}>{formatKey(name)}</Text>
          <Text selectable style={[styles.value, isPaymentNumber(name) && [styles.number, fixedWidthFont()]]}>
            {formatValue(value)}
          </Text>
        </View>
      ))}
    </View>
  );
}

function NothingConfigured(): ReactElement {
  const { textSecondary } = useModalColors();
  return (
    <Text style={[styles.text, styles.note, { color: textSecondary }]}>
      Payment details are not configured for this server. Please contact your administrator.
    </Text>
  );
}

const styles = StyleSheet.create({
  text: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  note: { fontStyle: 'italic' },
  account: { gap: 8, padding: 12, borderRadius: 8 },
  row: { flexDirection: 'row' },
  label: { width: 110, fontSize: 14, lineHeight: 20 },
  value: { flex: 1, fontSize: 14, lineHeight: 20, fontWeight: '600' },
  number: { letterSpacing: 0.5 },
});
