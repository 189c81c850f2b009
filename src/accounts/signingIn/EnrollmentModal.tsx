import { type ReactElement, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from '../../core/ui/Dialog';
import { DialogButton } from '../../core/ui/DialogButton';
import { useModalColors } from '../../core/ui/paperTheme';
import { emptyForm, enroll, type NewAccount, whatIsMissing } from './enrollment';
import { EnrollmentFields } from './EnrollmentFields';
import { FailureNotice } from './FailureNotice';

export interface EnrollmentModalProps {
  show: boolean;
  /** Null when the user changed his mind. */
  handleEnrollment(account: NewAccount | null): void;
  enrollmentUrl: string;
  myPhoneNumber: string;
}

/** Creates an account on the server in use. */
export function EnrollmentModal({
  show,
  handleEnrollment,
  enrollmentUrl,
  myPhoneNumber,
}: EnrollmentModalProps): ReactElement {
  const [phoneNumber] = useState(myPhoneNumber);
  const [form, setForm] = useState(emptyForm);
  const [isEnrolling, setEnrolling] = useState(false);
  const [error, setError] = useState<string | null>(null);

  function startAfresh(): void {
    setForm(emptyForm);
    setEnrolling(false);
    setError(null);
  }

  function dismiss(): void {
    handleEnrollment(null);
    startAfresh();
  }

  async function signUp(): Promise<void> {
    setEnrolling(true);
    setError(null);
    try {
      handleEnrollment(await enroll(enrollmentUrl, form, phoneNumber));
      startAfresh();
    } catch (failure) {
      setError((failure as Error).message);
    }
    setEnrolling(false);
  }

  const missing = whatIsMissing(form);
  return (
    <Dialog visible={show} title="Create Tesmo account" onBack={dismiss} onBackdropPress={dismiss}>
      <EnrollmentFields form={form} change={setForm} disabled={isEnrolling} />
      {missing || isEnrolling ? (
        <Missing>{isEnrolling ? '' : missing}</Missing>
      ) : (
        <DialogButton label="Sign Up" onPress={() => void signUp()} />
      )}
      {error ? <FailureNotice message={error} close={() => setError(null)} /> : null}
    </Dialog>
  );
}

function Missing({ children }: { children: string | null }): ReactElement {
  const { isDark } = useModalColors();
  return (
    <Text role="status" style={[styles.missing, { color: isDark ? '#FFB74D' : '#B45309' }]}>
      {children}
    </Text>
  );
}

/** As high as the button that takes its place. */
const styles = StyleSheet.create({ missing: { minHeight: 44, fontSize: 14, lineHeight: 44, textAlign: 'center' } });
