import { type ReactElement, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { validateCallerId } from '../../accounts/callerIds';
import { failureText } from '../../accounts/failureText';
import logo from '../../app/assets/images/logo.svg';
import type { Contact } from '../../contacts/contact';
import type { ContactForm } from '../../contacts/contactForm';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { Field } from '../../core/ui/Field';
import { Picture } from '../../core/ui/Picture';
import { AccountFacts, type AccountFactsProps } from './AccountFacts';
import { AccountFooter } from './AccountFooter';
import { AddressField } from './AddressRows';
import { StorageUsage } from './ContactFace';
import { firstRows } from './contactFormRules';
import { CornerPicture } from './ContactPicture';
import { EmailField, isEmailAcceptable } from './EmailField';
import { NumberField } from './NumberField';
import { PasswordField } from './PasswordField';
import { PhoneBookLinks } from './PhoneBookLinks';
import { PrivacySwitches, type PrivacySwitchesProps } from './PrivacySwitches';

export interface OwnAccountFaceProps extends AccountFactsProps, PrivacySwitchesProps {
  close(): void;
  uri: string;
  displayName: string;
  organization: string;
  email: string;
  /** The user's own, when the form was opened from there. */
  selectedContact: Contact | null;
  defaultDomain: string;
  refreshAddressBook(): Promise<void>;
  saveContactByUser(form: ContactForm, edited: Contact | null): unknown;
  myPhoneNumber: string;
  setMyPhoneNumber(number: string): unknown;
  readDevicePhoneNumber(): Promise<string>;
  setServerCallerId(number: string): Promise<unknown>;
  setServerEmail(email: string): Promise<unknown>;
  currentPassword: string;
  changeSipPassword(password: string): Promise<unknown>;
  /** The server can be asked about the account. */
  accountInfoAvailable: boolean;
  deleteAccountUrl: string | null;
  openDeleteAccount(): void;
  /** The keyboard is up: only what is being written stays. */
  isTyping: boolean;
}

/** The user's own account. The switches act at once, everything else when the form is saved. */
export function OwnAccountFace(props: OwnAccountFaceProps): ReactElement {
  const { close, currentPassword, isTyping, selectedContact } = props;
  const [displayName, setDisplayName] = useState(props.displayName);
  const [email, setEmail] = useState(props.email);
  const [number, setNumber] = useState(props.myPhoneNumber);
  /** Null until it is being changed. */
  const [password, setPassword] = useState<string | null>(null);
  const [refusal, setRefusal] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  const addresses = firstRows([props.uri, ...(selectedContact?.uris ?? [])], props.defaultDomain);

  // Closed while it saves, the save goes on unseen, and must not close the next opening.
  const isOpen = useRef(true);
  useEffect(() => () => void (isOpen.current = false), []);

  async function handleSave(): Promise<void> {
    const { organization, uri } = props;
    const callerId = number.trim();
    const newEmail = email.trim();
    const details = { uri, displayName: displayName.trim(), organization, email: newEmail.toLowerCase() };
    props.saveContactByUser(details, selectedContact);
    if (validateCallerId(callerId)) return;
    // What the server doesn't take now, it is asked again later.
    if (callerId !== props.myPhoneNumber) {
      props.setMyPhoneNumber(callerId);
      props.setServerCallerId(callerId).catch(report('setServerCallerId'));
    }
    if (newEmail !== props.email.trim()) props.setServerEmail(newEmail).catch(report('setServerEmail'));
    if (password && password !== currentPassword && !(await changePassword(password))) return;
    if (isOpen.current) close();
  }

  async function changePassword(wanted: string): Promise<boolean> {
    setSaving(true);
    try {
      await props.changeSipPassword(wanted);
      return true;
    } catch (failure) {
      setRefusal(failureText(failure, 'Password change failed'));
      return false;
    } finally {
      setSaving(false);
    }
  }
  return (
    <DialogCard
      header={<Title isBeside={selectedContact !== null} />}
      corner={selectedContact ? <CornerPicture contact={selectedContact} /> : null}
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" onPress={close} />
          <DialogButton
            icon="content-save"
            label="Save"
            loading={isSaving}
            disabled={isSaving || !isEmailAcceptable(email)}
            onPress={() => void handleSave()}
          />
          {props.deleteAccountUrl || isTyping ? null : <StorageUsage contact={selectedContact} />}
          {isTyping ? null : <AccountFooter {...props} />}
        </>
      }
    >
      <Field label="Display name" value={displayName} onChangeText={setDisplayName} autoCapitalize="words" />
      {addresses.map((address) => (
        <AddressField key={address} value={address} isLocked />
      ))}
      <NumberField value={number} change={setNumber} readDevicePhoneNumber={props.readDevicePhoneNumber} />
      <EmailField value={email} change={setEmail} />
      {isTyping ? null : (
        <PhoneBookLinks
          address={addresses[0]!}
          name={selectedContact?.name || props.displayName}
          refreshAddressBook={props.refreshAddressBook}
        />
      )}
      <PasswordField
        current={currentPassword}
        changed={password}
        refusal={refusal}
        change={(text) => {
          setPassword(text);
          setRefusal(null);
        }}
      />
      {props.accountInfoAvailable ? <AccountFacts {...props} /> : null}
      {isTyping ? null : <PrivacySwitches {...props} />}
    </DialogCard>
  );
}
const report =
  (operation: string) =>
  (error: Error): void =>
    console.log(`${operation} failed:`, error.message);

/** Beside the user's picture there is less room. */
const Title = ({ isBeside }: { isBeside: boolean }): ReactElement => (
  <View style={[styles.head, isBeside && styles.headBeside]}>
    <Picture address={logo} alt="" style={styles.logo} />
    <Text role="heading" style={[styles.title, isBeside && styles.titleBeside]}>
      My Tesmo account
    </Text>
  </View>
);

const styles = StyleSheet.create({
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    paddingTop: 14,
    paddingBottom: 6,
  },
  headBeside: { paddingTop: 6, paddingLeft: 10 },
  logo: { width: 32, height: 32 },
  title: { fontSize: 24, lineHeight: 30 },
  titleBeside: { fontSize: 20, flexShrink: 1 },
});
