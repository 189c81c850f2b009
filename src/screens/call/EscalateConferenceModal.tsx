import { type ReactElement, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { Field } from '../../core/ui/Field';
import { isAnonymous } from '../../foundation/addresses';
import type { CallScreenProps } from './CallScreenProps';

export type EscalationProps = Pick<
  CallScreenProps,
  'escalateToConference' | 'finishInvite' | 'remoteUri' | 'selectedContacts'
>;

/** The user comes back to a call with people who were chosen for it: they all meet in a room. Nobody can ring a guest there. */
export function EscalateConferenceModal(props: EscalationProps): ReactElement {
  const { escalateToConference, finishInvite, remoteUri, selectedContacts } = props;
  const [isOpen, setOpen] = useState(selectedContacts.length > 0 && !isAnonymous(remoteUri));
  const close = (): void => {
    setOpen(false);
    finishInvite();
  };
  const start = (accounts: string): void => {
    setOpen(false);
    escalateToConference(accounts.split(','));
  };
  return (
    <DialogWindow visible={isOpen} onBack={close} onBackdropPress={close}>
      <Accounts chosen={selectedContacts} start={start} />
    </DialogWindow>
  );
}

function Accounts({ chosen, start }: { chosen: readonly string[]; start(accounts: string): void }): ReactElement {
  const [accounts, setAccounts] = useState(() => chosen.join(','));
  return (
    <DialogCard
      title="Move call to conference"
      style={styles.card}
      buttons={<DialogButton icon="video" label="Start now" onPress={() => start(accounts)} />}
    >
      <Text style={styles.text}>Enter the accounts you wish to invite separated by commas</Text>
      <Field label="Accounts" autoCapitalize="none" value={accounts} onChangeText={setAccounts} />
    </DialogCard>
  );
}

const styles = StyleSheet.create({ card: { maxWidth: 480 }, text: { fontSize: 16, lineHeight: 22 } });
