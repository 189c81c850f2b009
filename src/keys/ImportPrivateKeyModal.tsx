import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ConfirmedButton } from '../core/ui/ConfirmedButton';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { Separator } from '../core/ui/Separator';
import { CodeField, Explanation, Outcome } from './dialogParts';
import type { KeyStatus } from './state';

export interface ImportFormProps {
  close(): void;
  /** With the code, or nothing for the account password. */
  saveFunc(code: string): unknown;
  generateKeysFunc(): unknown;
  useExistingKeysFunc(): unknown;
  /** What another device or the server offers, locked. */
  privateKey: string | null;
  keyDifferentOnServer: boolean;
  keyStatus: KeyStatus;
  status: string;
  success: boolean;
}

/** The account has a private key that this phone lacks. */
export const ImportPrivateKeyModal = ({ show, ...form }: ImportFormProps & { show: boolean }): ReactElement => (
  <DialogWindow visible={show} onBack={form.close} onBackdropPress={form.close}>
    {form.success ? <Imported {...form} /> : <ImportForm {...form} />}
  </DialogWindow>
);

const Imported = ({ status, close }: ImportFormProps): ReactElement => (
  <DialogCard title="Import private key" buttons={<DialogButton label="OK" onPress={close} />}>
    <Outcome isGood>{status}</Outcome>
  </DialogCard>
);

function ImportForm(props: ImportFormProps): ReactElement {
  const { close, saveFunc, keyDifferentOnServer, privateKey, status } = props;
  const [code, setCode] = useState('');
  const [isOpening, setOpening] = useState(false);

  async function open(): Promise<void> {
    if (isOpening) return;
    setOpening(true);
    await saveFunc(code);
    setOpening(false);
  }

  return (
    <DialogCard
      title="Import private key"
      buttons={
        <>
          <DialogButton mode="outlined" label="Later" onPress={close} />
          {privateKey ? (
            <DialogButton
              icon="key-arrow-right"
              label="Import"
              loading={isOpening}
              disabled={isOpening}
              onPress={() => void open()}
            />
          ) : null}
        </>
      }
    >
      <Explanation>
        {keyDifferentOnServer
          ? 'Another device uses a different private key for your account. Only with the same key can all your devices read your messages.'
          : 'Your account has a private key that is not on this device. Without it you can not read your messages.'}
      </Explanation>
      {privateKey ? (
        <CodeField label="Code or password" value={code} onChangeText={setCode} onSubmitEditing={() => void open()} />
      ) : (
        <Explanation>On your other device, choose Private key... and Export private key...</Explanation>
      )}
      <Outcome>{isOpening ? '' : status}</Outcome>
      <Separator />
      <OtherWays {...props} />
    </DialogCard>
  );
}

const OtherWays = ({ close, generateKeysFunc, keyStatus, useExistingKeysFunc }: ImportFormProps): ReactElement => (
  <View style={styles.others}>
    {keyStatus.existsLocal ? (
      <DialogButton mode="text" label="Use this device's key" onPress={() => void useExistingKeysFunc()} />
    ) : null}
    <ConfirmedButton
      mode="text"
      labels={['Generate new key', 'Tap again to replace the key']}
      onConfirm={() => {
        void generateKeysFunc();
        close();
      }}
    />
  </View>
);

const styles = StyleSheet.create({ others: { alignItems: 'center' } });
