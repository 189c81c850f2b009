import { type ReactElement, useState } from 'react';
import type { ContactForm } from '../../contacts/contactForm';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { Field } from '../../core/ui/Field';
import { useFirstField } from '../../core/ui/useFirstField';
import { isUsableContactAddress } from '../../foundation/addresses';
import { parseNuvraConferenceUrl } from '../../foundation/links';
import { newAddress } from './contactFormRules';

export interface AddContactFormProps {
  close(): void;
  saveContactByUser(form: ContactForm): unknown;
  defaultDomain: string;
  /** What the form begins with. */
  displayName?: string;
  uri?: string;
  organization?: string;
  /** Of the phone-book entry that the contact is made from. */
  recordID?: string;
  tags?: string[];
}

export const AddContactModal = ({ show, ...form }: AddContactFormProps & { show: boolean }): ReactElement => (
  <DialogWindow visible={show} onBack={form.close} onBackdropPress={form.close}>
    <AddContactForm {...form} />
  </DialogWindow>
);

function AddContactForm({ close, defaultDomain, saveContactByUser, ...first }: AddContactFormProps): ReactElement {
  const { organization = '', recordID, tags } = first;
  const [uri, setUri] = useState(first.uri ?? '');
  const [displayName, setDisplayName] = useState(first.displayName ?? '');
  // A conference link names a room, and nobody to write to.
  const isUsable = isUsableContactAddress(uri, defaultDomain) && parseNuvraConferenceUrl(uri) === null;

  const address = useFirstField();

  function save(): void {
    if (!isUsable) return;
    console.log('Add contact', uri);
    saveContactByUser({ uri, displayName, organization, email: '', recordID, tags });
    close();
  }
  return (
    <DialogCard
      title="Add contact"
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" onPress={close} />
          <DialogButton icon="content-save" label="Save" disabled={!isUsable} onPress={save} />
        </>
      }
    >
      <Field
        label="Display name"
        value={displayName}
        onChangeText={setDisplayName}
        autoCapitalize="words"
        autoCorrect={false}
        returnKeyType="next"
        submitBehavior="submit"
        onSubmitEditing={() => address.current?.focus()}
      />
      <Field
        ref={address}
        label="Enter SIP address"
        value={uri}
        onChangeText={(text) => setUri(newAddress(text))}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="done"
        onSubmitEditing={save}
      />
    </DialogCard>
  );
}
