import type { ReactElement } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from '../../core/ui/Dialog';
import { DialogButton } from '../../core/ui/DialogButton';
import { TextLink } from '../../core/ui/TextLink';
import { phone } from '../../platform/phone';

const LAWS = 'https://en.wikipedia.org/wiki/Telephone_call_recording_laws';

const wordings = {
  call: {
    title: 'Call recording can have consequences',
    introduction: null,
    before:
      'Tapping "I agree" enables automatic call recording for new calls on this device. You can opt out from Preferences at any time.',
    after:
      'You have already agreed. Tap Opt out below to withdraw your consent; automatic call recording will be turned off and the disclaimer will reappear next time you enable it.',
  },
  conference: {
    title: 'Conference recording can have consequences',
    introduction:
      'Recording a conference captures every attendee at once. The legal exposure is the same as for a 1-to-1 call but the number of people whose consent matters is larger.',
    before:
      'Tapping "I agree" enables conference recording on this device. You can opt out from Preferences at any time.',
    after:
      'You have already agreed. Tap Opt out below to withdraw your consent; the disclaimer will reappear next time you start a conference recording.',
  },
};

export interface CallRecordingDisclosureModalProps {
  show: boolean;
  kind?: keyof typeof wordings;
  /** The user has agreed, and may take that back. */
  showOptOut?: boolean;
  onContinue(): void;
  onCancel(): void;
  onOptOut?(): void;
}

/** Says what recording others can mean. It stores nothing: whoever shows it keeps the answer. */
export function CallRecordingDisclosureModal({
  kind = 'call',
  show,
  showOptOut = false,
  ...answers
}: CallRecordingDisclosureModalProps): ReactElement {
  const { after, before, introduction, title } = wordings[kind];
  return (
    <Dialog
      visible={show}
      title={title}
      onBack={answers.onCancel}
      buttons={showOptOut ? <OptOutButtons {...answers} /> : <ConsentButtons {...answers} />}
    >
      {introduction ? <Text style={styles.text}>{introduction}</Text> : null}
      <Text style={styles.heading}>One-Party Consent Countries</Text>
      <Text style={styles.text}>
        In these countries, a participant in a conversation may record it without notifying or obtaining consent from
        the other parties, at least under the criminal wiretapping statute. GDPR obligations still apply separately.
      </Text>
      <Text style={styles.countries}>
        Belgium, Netherlands, Italy, Poland, Spain, Sweden, Denmark, Finland, Ireland, Czech Republic, Romania, Latvia.
      </Text>
      <Text style={styles.heading}>All-Party Consent Countries</Text>
      <Text style={styles.text}>
        In these countries, recording without the consent of all parties can carry criminal penalties, even for
        participants in the conversation.
      </Text>
      <Text style={styles.countries}>Germany, France, Austria, Greece, Portugal, Switzerland, Cyprus.</Text>
      <Text style={styles.heading}>Check your local laws before recording calls.</Text>
      <Text style={styles.small}>{showOptOut ? after : before}</Text>
      <TextLink label="Open EU recording laws reference in browser" onPress={() => void openLaws()}>
        EU recording laws reference
      </TextLink>
    </Dialog>
  );
}

type Answers = Pick<CallRecordingDisclosureModalProps, 'onCancel' | 'onContinue' | 'onOptOut'>;

const ConsentButtons = ({ onCancel, onContinue }: Answers): ReactElement => (
  <>
    <DialogButton mode="outlined" label="Cancel" accessibilityLabel="Decline call recording" onPress={onCancel} />
    <DialogButton
      icon="record-rec"
      label="I agree"
      accessibilityLabel="I agree and enable automatic call recording"
      onPress={onContinue}
    />
  </>
);

const OptOutButtons = ({ onCancel, onOptOut }: Answers): ReactElement => (
  <>
    <DialogButton
      mode="outlined"
      label="Close"
      accessibilityLabel="Close call recording disclaimer"
      onPress={onCancel}
    />
    <DialogButton
      label="Opt out"
      accessibilityLabel="Opt out — disable automatic call recording"
      onPress={() => onOptOut?.()}
    />
  </>
);

const openLaws = (): Promise<void> => phone.app.open(LAWS).catch(() => undefined);

const styles = StyleSheet.create({
  heading: { fontSize: 15, lineHeight: 21, fontWeight: 'bold' },
  text: { fontSize: 14, lineHeight: 20 },
  countries: { fontSize: 14, lineHeight: 20, fontStyle: 'italic' },
  small: { fontSize: 12, lineHeight: 17 },
});
