import { type ReactElement, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { fixedWidthFont } from '../core/ui/fixedWidthFont';
import { modalContentStyles } from '../core/ui/modalStyles';
import { PlatformToggle } from '../core/ui/PlatformToggle';
import { Explanation, Outcome } from './dialogParts';

const SHORTEST_CODE = 6;

export interface ExportFormProps {
  close(): void;
  /** The code that opens the key again. */
  password: string;
  /** An answer of false means that nothing went out. */
  exportFunc(code: string, byEmail: boolean): unknown;
  /** The key is to be kept, and not for another phone at hand. */
  backup?: boolean;
  status?: string;
}

export const ExportPrivateKeyModal = ({ show, ...form }: ExportFormProps & { show: boolean }): ReactElement => (
  <DialogWindow visible={show} onBack={form.close} onBackdropPress={form.close}>
    <ExportForm {...form} />
  </DialogWindow>
);

function ExportForm({ close, password, exportFunc, backup = false, status = '' }: ExportFormProps): ReactElement {
  const [byEmail, setByEmail] = useState(backup);
  const [phase, setPhase] = useState<'ready' | 'sending' | 'failed' | 'sent'>('ready');

  async function send(): Promise<void> {
    setPhase('sending');
    setPhase((await exportFunc(password, byEmail)) === false ? 'failed' : 'sent');
  }

  const next = byEmail ? 'Keep this code: the file is useless without it' : 'Enter pincode on the other device';
  return (
    <DialogCard
      title="Export private key"
      buttons={
        <>
          <DialogButton mode="outlined" label="Close" onPress={close} />
          {phase === 'sent' ? null : (
            <DialogButton
              icon={byEmail ? 'email-outline' : 'cellphone-key'}
              label="Export"
              loading={phase === 'sending'}
              disabled={phase === 'sending' || password.length < SHORTEST_CODE}
              onPress={() => void send()}
            />
          )}
        </>
      }
    >
      {phase === 'sent' ? (
        <Outcome isGood>{next}</Outcome>
      ) : (
        <Explanation>Your private key leaves this phone locked. Only this code opens it:</Explanation>
      )}
      <Text selectable style={[modalContentStyles.pincode, styles.code, fixedWidthFont()]}>
        {password}
      </Text>
      {phase === 'sent' && !byEmail ? (
        <Explanation>If it doesn't ask for it, open the app there, and export again.</Explanation>
      ) : null}
      {phase === 'sent' ? null : (
        <PlatformToggle
          label="Send by e-mail"
          value={byEmail}
          onValueChange={setByEmail}
          disabled={phase === 'sending'}
        />
      )}
      <Outcome>{phase === 'failed' ? 'The private key was not sent' : ''}</Outcome>
      <Outcome isGood>{status}</Outcome>
    </DialogCard>
  );
}

const styles = StyleSheet.create({ code: { letterSpacing: 6 } });
