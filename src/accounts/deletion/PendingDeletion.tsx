import { type ReactElement, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { ConfirmedButton } from '../../core/ui/ConfirmedButton';
import { useModalColors } from '../../core/ui/paperTheme';
import { phone } from '../../platform/phone';
import { failureText } from '../failureText';
import type { DeleteRequest } from '../signingIn/serverConfiguration';
import { describeWindow, hoursRemaining } from './deletionWindow';
import { RequestId } from './RequestId';

export interface PendingDeletionProps {
  request: DeleteRequest;
  accountId: string;
  abort(): Promise<unknown>;
}

/** The server waits for the owner to confirm that the account goes. Until then the user can change his mind. */
export function PendingDeletion({ request, accountId, abort }: PendingDeletionProps): ReactElement {
  const { isDark, danger } = useModalColors();
  const [isAborting, setAborting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const now = useClock();

  async function abortRequest(): Promise<void> {
    setAborting(true);
    setError(null);
    try {
      await abort();
    } catch (failure) {
      setError(failureText(failure, 'Unknown error'));
    }
    setAborting(false);
  }

  const email = request.requester_entity?.['email'];
  const confirmedBy = (typeof email === 'string' && email) || accountId || 'your email';
  return (
    <View role="status" style={[styles.banner, isDark ? styles.night : styles.day]}>
      <Text style={styles.bold}>Delete request pending</Text>
      <Text style={styles.text}>
        You must confirm by clicking the link sent to <Text style={styles.bold}>{confirmedBy}</Text>{' '}
        {describeWindow(hoursRemaining(request.expire_date, now))}.
      </Text>
      {request.client_request_id ? <RequestId id={request.client_request_id} /> : null}
      {error ? <Text style={[styles.text, { color: danger }]}>{error}</Text> : null}
      <View style={styles.abort}>
        {isAborting ? (
          <ActivityIndicator size="small" />
        ) : (
          <ConfirmedButton
            compact
            destructive
            mode="outlined"
            icon="close-circle"
            labels={['Abort request', 'Confirm abort']}
            onConfirm={() => void abortRequest()}
          />
        )}
      </View>
    </View>
  );
}

/** The time, fresh enough for hours. */
function useClock(): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const ticking = phone.timers.every(30_000, () => setNow(Date.now()));
    return () => phone.timers.cancel(ticking);
  }, []);
  return now;
}

const styles = StyleSheet.create({
  banner: { gap: 8, margin: 10, marginTop: 0, padding: 12, borderWidth: 1, borderRadius: 8 },
  day: { borderColor: '#F0B429', backgroundColor: '#FFF8E1' },
  night: { borderColor: '#B7791F', backgroundColor: '#3D3010' },
  text: { fontSize: 14, lineHeight: 20 },
  bold: { fontSize: 14, lineHeight: 20, fontWeight: 'bold' },
  abort: { minHeight: 44, alignItems: 'flex-end', justifyContent: 'center' },
});
