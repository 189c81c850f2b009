import { type ReactElement, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Text } from 'react-native-paper';
import { DialogButton } from '../core/ui/DialogButton';
import { DialogCard } from '../core/ui/DialogCard';
import { DialogWindow } from '../core/ui/DialogWindow';
import { Field } from '../core/ui/Field';
import { dialogBodyStyles, modalContentStyles } from '../core/ui/modalStyles';
import { useModalColors } from '../core/ui/paperTheme';
import { phone } from '../platform/phone';
import { isPlaceholderCallerId, validateCallerId } from './callerIds';
import { failureText } from './failureText';

export interface CallerIdFormProps {
  close(): void;
  setServerCallerId(callerId: string): Promise<unknown>;
  setMyAccountPhoneNumber(number: string): unknown;
  /** The phone's own number, or an empty text. */
  readDevicePhoneNumber?: () => Promise<string>;
  serverCallerId: string;
}

/** Asks for the number that people see who are called on the telephone network. */
export const SetCallerIdModal = ({ show, ...form }: CallerIdFormProps & { show: boolean }): ReactElement => (
  <DialogWindow visible={show} onBack={form.close} onBackdropPress={form.close}>
    <CallerIdForm {...form} />
  </DialogWindow>
);

function CallerIdForm({ close, serverCallerId, ...operations }: CallerIdFormProps): ReactElement {
  const { setServerCallerId, setMyAccountPhoneNumber, readDevicePhoneNumber } = operations;
  const [number, setNumber] = useState(isPlaceholderCallerId(serverCallerId) ? '' : serverCallerId.trim());
  const [error, setError] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);

  const findOwnNumber = useEffectEvent(async () => {
    const platform = phone.device.os;
    const willAutoDetectSim = !number && platform === 'android' && readDevicePhoneNumber !== undefined;
    const placeholderDetected = isPlaceholderCallerId(serverCallerId);
    const facts = { serverCallerId, placeholderDetected, platform, willAutoDetectSim };
    console.log('[set-caller-id] modal opening', JSON.stringify(facts));
    return willAutoDetectSim ? readDevicePhoneNumber() : '';
  });
  useEffect(() => void findOwnNumber().then((own) => setNumber((typed) => typed || own)), []);

  // Closed while it saves, the save goes on unseen, and must not close the next opening.
  const isOpen = useRef(true);
  useEffect(() => () => void (isOpen.current = false), []);

  async function save(): Promise<void> {
    const callerId = number.trim();
    const refusal = callerId ? validateCallerId(callerId) : 'Please enter your mobile number.';
    setError(refusal);
    if (refusal) return;
    setSaving(true);
    try {
      await setServerCallerId(callerId);
    } catch (failure) {
      setError(failureText(failure, 'Could not save to server'));
      setSaving(false);
      return;
    }
    try {
      await setMyAccountPhoneNumber(callerId);
    } catch (failure) {
      console.log('[set-caller-id] local cache write failed:', failure);
    }
    if (isOpen.current) close();
  }

  return (
    <DialogCard
      title="Set your mobile number"
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" disabled={isSaving} onPress={close} />
          <DialogButton
            icon="content-save"
            label={isSaving ? 'Saving…' : 'Save'}
            loading={isSaving}
            disabled={isSaving}
            onPress={() => void save()}
          />
        </>
      }
    >
      <Text style={dialogBodyStyles.body}>
        Required before placing PSTN calls — used as your caller Id by the SIP proxy.
      </Text>
      <Field
        label="Mobile number"
        value={number}
        editable={!isSaving}
        onChangeText={(text) => {
          setNumber(text);
          setError(null);
        }}
        inputMode="tel"
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="off"
      />
      <Hint error={error} />
    </DialogCard>
  );
}

function Hint({ error }: { error: string | null }): ReactElement {
  const { danger, textSecondary } = useModalColors();
  return (
    <Text role="status" style={[modalContentStyles.small, { color: error ? danger : textSecondary }]}>
      {error ?? 'International format. + or 00 prefix, 7–15 digits.'}
    </Text>
  );
}
