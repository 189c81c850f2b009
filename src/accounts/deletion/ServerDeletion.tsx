import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { BackControl } from '../../core/ui/BackControl';
import { ConfirmedButton } from '../../core/ui/ConfirmedButton';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { failureText } from '../failureText';
import { Bold, Bullets, Statement, Warning } from './DeletionTexts';
import { RequestId } from './RequestId';

const title = 'Delete account on server';

/** What the server says of an accepted request. */
export interface DeletionAnswer {
  /** Where the link to confirm it went. */
  email?: string;
  client_request_id?: string;
}

export interface ServerDeletionProps {
  accountId: string;
  ownerEmail: string;
  width: number;
  back(): void;
  close(): void;
  request(): Promise<DeletionAnswer>;
}

/** Asks the server to delete the account, which its owner then confirms by mail. */
export function ServerDeletion(props: ServerDeletionProps): ReactElement {
  const { ownerEmail, width, back, close, request } = props;
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [answer, setAnswer] = useState<DeletionAnswer | null>(null);

  async function send(): Promise<void> {
    setSending(true);
    setError(null);
    try {
      setAnswer(await request());
    } catch (failure) {
      setError(failureText(failure, 'Unknown error'));
    }
    setSending(false);
  }

  if (answer?.email) return <RequestSent {...props} email={answer.email} requestId={answer.client_request_id} />;
  return (
    <DialogCard
      style={{ width }}
      header={<BackControl disabled={isSending} onPress={back} />}
      title={title}
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" disabled={isSending} onPress={close} />
          {isSending ? (
            <Progress text="Sending…" />
          ) : (
            <ConfirmedButton
              destructive
              icon="email-arrow-right"
              labels={['Request deletion', 'Confirm request']}
              onConfirm={() => void send()}
            />
          )}
        </>
      }
    >
      <Statement>
        A confirmation email will be sent to the account owner email address{'\n'}
        <Bold>{ownerEmail}</Bold>
      </Statement>
      <Bullets
        lines={[
          'The email must be confirmed in maximum 2 days',
          'Existing balance must be reconciled with support first.',
        ]}
      />
      <Warning>This cannot be undone once the email link is confirmed.</Warning>
      {error ? <Warning>{error}</Warning> : null}
    </DialogCard>
  );
}

interface RequestSentProps extends Pick<ServerDeletionProps, 'accountId' | 'width' | 'close'> {
  email: string;
  requestId: string | undefined;
}

const RequestSent = ({ accountId, width, close, email, requestId }: RequestSentProps): ReactElement => (
  <DialogCard style={{ width }} title={title} buttons={<DialogButton label="Close" onPress={close} />}>
    <Statement>
      A confirmation email has been sent to{'\n'}
      <Bold>{email}</Bold>.{'\n\n'}Click the link inside within 2 days to finalize the removal of{' '}
      <Bold>{accountId}</Bold>.
    </Statement>
    {requestId ? <RequestId id={requestId} /> : null}
  </DialogCard>
);

/** While the server is asked whether a request waits already. */
export const ServerCheck = ({ width, back }: Pick<ServerDeletionProps, 'width' | 'back'>): ReactElement => (
  <DialogCard style={{ width }} header={<BackControl onPress={back} />} title={title}>
    <Progress text="Checking server for pending requests…" />
  </DialogCard>
);

const Progress = ({ text }: { text: string }): ReactElement => (
  <View role="status" style={styles.progress}>
    <ActivityIndicator size="small" />
    <Text>{text}</Text>
  </View>
);

const styles = StyleSheet.create({
  progress: { minHeight: 44, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 12 },
});
