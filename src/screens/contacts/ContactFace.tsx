import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import type { Contact } from '../../contacts/contact';
import type { ContactForm } from '../../contacts/contactForm';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { Field } from '../../core/ui/Field';
import { useModalColors } from '../../core/ui/paperTheme';
import { AddressRows } from './AddressRows';
import { type CallDefaults, CallPreferences, storedChoices } from './CallPreferences';
import { ContactSwitches } from './ContactSwitches';
import { ContactTags } from './ContactTags';
import { addressKey, firstRows, isRowInvalid, savedAddresses } from './contactFormRules';
import { CornerPicture, PictureButtons, usePictureEdit } from './ContactPicture';
import { EmailField, isEmailAcceptable } from './EmailField';
import { PhoneBookLinks } from './PhoneBookLinks';
import { plainTags } from './tagRules';

export interface ContactFaceProps extends CallDefaults {
  close(): void;
  uri: string;
  displayName: string;
  organization: string;
  email: string;
  selectedContact: Contact;
  defaultDomain: string;
  /** Those of all contacts. */
  existingGroups(): readonly string[];
  /** The account's own switch. */
  readReceipts: boolean;
  saveContactByUser(form: ContactForm, edited: Contact | null): unknown;
  contactHasStoredMessages(address: string): Promise<boolean>;
  refreshAddressBook(): Promise<void>;
  /** The keyboard is up: only what is being written stays. */
  isTyping: boolean;
  isAdvancedOpen: boolean;
  openAdvanced(open: boolean): void;
}

/** Edits a contact. Nothing is changed before the form is saved. */
export function ContactFace(props: ContactFaceProps): ReactElement {
  const { close, defaultDomain, isAdvancedOpen, isTyping, openAdvanced, selectedContact, uri } = props;
  const [initial] = useState(() => firstRows([uri, ...selectedContact.uris], defaultDomain));
  const [tagsBefore] = useState(() => plainTags(selectedContact.tags));
  const [rows, setRows] = useState(initial);
  const [displayName, setDisplayName] = useState(props.displayName);
  const [organization, setOrganization] = useState(props.organization);
  const [email, setEmail] = useState(props.email);
  const [tags, setTags] = useState(tagsBefore);
  const [typedGroup, typeGroup] = useState('');
  const [isEditingTags, editTags] = useState(false);
  const [choices, setChoices] = useState(() => storedChoices(selectedContact.localProperties));
  const picture = usePictureEdit();
  const locked = useLocked(initial, props.contactHasStoredMessages);

  const isWrong = (row: string): boolean => !locked.has(addressKey(row)) && isRowInvalid(row, defaultDomain);
  const canSave = isEmailAcceptable(email) && rows[0]!.trim() !== '' && !rows.some(isWrong);

  function handleSave(): void {
    const groups = typedGroup && !tags.includes(typedGroup) ? [...tags, typedGroup] : tags;
    const uris = savedAddresses(rows);
    const form: ContactForm = {
      uri: uris[0]!,
      uris,
      displayName: displayName.trim(),
      organization: organization.trim(),
      email: email.trim().toLowerCase(),
      tags: groups,
      tagsBefore,
      localProperties: { ...choices, caregiver: tags.includes('caregiver'), autoanswer: tags.includes('autoanswer') },
      ...(picture.change ? { avatarChange: picture.change } : {}),
    };
    props.saveContactByUser(form, selectedContact);
    close();
  }
  return (
    <DialogCard
      title="Edit contact"
      corner={<CornerPicture contact={selectedContact} edit={picture} />}
      buttons={
        <>
          <DialogButton mode="outlined" label="Cancel" onPress={close} />
          <DialogButton icon="content-save" label="Save" disabled={!canSave} onPress={handleSave} />
          {isTyping ? null : <StorageUsage contact={selectedContact} />}
        </>
      }
    >
      {isTyping ? null : <PictureButtons contact={selectedContact} edit={picture} />}
      <Field label="Display name" value={displayName} onChangeText={setDisplayName} autoCapitalize="words" />
      <AddressRows rows={rows} initial={initial} locked={locked} defaultDomain={defaultDomain} change={setRows} />
      <Field label="Organization" value={organization} onChangeText={setOrganization} autoCapitalize="words" />
      <EmailField value={email} change={setEmail} />
      {isTyping ? null : (
        <PhoneBookLinks
          address={rows[0]!}
          name={selectedContact.name || props.displayName}
          refreshAddressBook={props.refreshAddressBook}
        />
      )}
      {isTyping ? null : <ContactSwitches tags={tags} uri={uri} readReceipts={props.readReceipts} change={setTags} />}
      {selectedContact.deletedTimestamp || (isTyping && !isEditingTags) ? null : (
        <ContactTags
          tags={tags}
          existingGroups={props.existingGroups}
          isEditing={isEditingTags}
          edit={editTags}
          change={setTags}
          type={typeGroup}
        />
      )}
      {isTyping ? null : (
        <DialogButton
          mode="text"
          label="Advanced"
          icon={isAdvancedOpen ? 'chevron-up' : 'chevron-down'}
          aria-expanded={isAdvancedOpen}
          onPress={() => openAdvanced(!isAdvancedOpen)}
          style={styles.advanced}
        />
      )}
      {isAdvancedOpen && !isTyping ? <CallPreferences choices={choices} defaults={props} change={setChoices} /> : null}
    </DialogCard>
  );
}

/** The addresses that can't be changed, because messages are stored under them. */
function useLocked(addresses: readonly string[], isUsed: (address: string) => Promise<boolean>): ReadonlySet<string> {
  const [locked, setLocked] = useState<ReadonlySet<string>>(new Set());
  const findLocked = useEffectEvent(async () => {
    const used = await Promise.all(addresses.map((address) => isUsed(address).catch(() => false)));
    addresses.forEach((address, place) => {
      const what = `uri="${address}" normalized="${addressKey(address)}" hasMessages=${used[place]}`;
      console.log('[edit-contact] [readonly]', what, used[place] ? '→ READ-ONLY (greyed)' : '→ editable');
    });
    const found = addresses.filter((_, place) => used[place]).map(addressKey);
    console.log('[edit-contact] [readonly] summary', found.join(', ') || '(none)');
    return new Set(found);
  });
  useEffect(() => void findLocked().then(setLocked), []);
  return locked;
}

export function StorageUsage({ contact }: { contact: Contact | null }): ReactElement | null {
  const { textSecondary } = useModalColors();
  return contact?.prettyStorage ? (
    <Text style={[styles.storage, { color: textSecondary }]}>Storage usage: {contact.prettyStorage}</Text>
  ) : null;
}

const styles = StyleSheet.create({
  /** Its icon stands under the labels above, not the edge of a button that can't be seen. */
  advanced: { alignSelf: 'flex-start', marginLeft: -12 },
  storage: { width: '100%', fontSize: 13, lineHeight: 18, textAlign: 'right' },
});
