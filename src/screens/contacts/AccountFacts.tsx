import { type ReactElement, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { ActivityIndicator, IconButton, Text } from 'react-native-paper';
import { isPlaceholderCallerId } from '../../accounts/callerIds';
import type { PstnAccount, ServerAccountInfo } from '../../accounts/signingIn/serverConfiguration';
import { useModalColors } from '../../core/ui/paperTheme';
import { TextLink } from '../../core/ui/TextLink';
import { phone } from '../../platform/phone';

/** The next dialog comes when this one has faded out. */
const FADE_MS = 250;

export interface AccountFactsProps {
  close(): void;
  accountInfo: ServerAccountInfo | null;
  /** Why it couldn't be had. */
  accountInfoError: string | null;
  refreshAccountInfo(): Promise<unknown>;
  openPaymentInfoModal(): void;
  openSetCallerIdModal(): void;
}

/** What the server says about calls to telephone numbers. */
export function AccountFacts(props: AccountFactsProps): ReactElement | null {
  const { accountInfo, accountInfoError, refreshAccountInfo } = props;
  const [isRefreshing, setRefreshing] = useState(false);
  const { danger, textSecondary } = useModalColors();
  const pstn = accountInfo?.pstn;
  if (pstn && !hasPstn(pstn)) return null;

  async function refresh(): Promise<void> {
    setRefreshing(true);
    await refreshAccountInfo().catch(() => undefined);
    setRefreshing(false);
  }
  return (
    <View style={styles.row}>
      <View style={styles.facts}>
        {isRefreshing && !accountInfo ? (
          <Text style={[styles.fact, { color: textSecondary }]}>Loading account info…</Text>
        ) : null}
        {pstn ? <PstnFacts {...props} pstn={pstn} /> : null}
        {!accountInfo && accountInfoError ? (
          <ScrollView style={[styles.error, { borderColor: danger }]}>
            <Text role="alert" style={[styles.fact, { color: danger }]}>
              {accountInfoError}
            </Text>
          </ScrollView>
        ) : null}
      </View>
      {isRefreshing ? (
        <ActivityIndicator size={20} style={styles.refresh} />
      ) : (
        <IconButton
          icon="refresh"
          size={20}
          accessibilityLabel="Refresh account info"
          style={styles.refresh}
          onPress={() => void refresh()}
        />
      )}
    </View>
  );
}

/** Without credit there are no such calls. */
const hasPstn = ({ balance, enabled, prepaid }: PstnAccount): boolean =>
  enabled !== false && !(prepaid && typeof balance === 'number' && balance <= 0);

function PstnFacts({ pstn, ...props }: AccountFactsProps & { pstn: PstnAccount }): ReactElement {
  const { balance, caller_id: callerId, currency, prepaid } = pstn;
  const leaveFor = (open: () => void) => () => {
    props.close();
    phone.timers.after(FADE_MS, open);
  };
  return (
    <>
      {prepaid ? null : <Text style={styles.fact}>Postpaid account</Text>}
      {prepaid && balance !== null ? (
        <Fact text={`PSTN credit: ${balance.toFixed(2)} ${currency ?? ''}`}>
          <TextLink onPress={leaveFor(props.openPaymentInfoModal)}>Add credit</TextLink>
        </Fact>
      ) : null}
      {callerId && !isPlaceholderCallerId(callerId) ? (
        <Fact text={`PSTN caller Id: ${callerId}`}>
          <TextLink onPress={leaveFor(props.openSetCallerIdModal)}>Change</TextLink>
        </Fact>
      ) : null}
    </>
  );
}

const Fact = ({ children, text }: { children: ReactElement; text: string }): ReactElement => (
  <View style={styles.withLink}>
    <Text style={styles.fact}>{text}</Text>
    {children}
  </View>
);

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  facts: { flex: 1, minWidth: 0 },
  fact: { fontSize: 14, lineHeight: 20, letterSpacing: 0 },
  withLink: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 10 },
  error: { maxHeight: 36, paddingHorizontal: 8, borderWidth: 1, borderRadius: 6 },
  refresh: { width: 40, height: 40, margin: 0 },
});
