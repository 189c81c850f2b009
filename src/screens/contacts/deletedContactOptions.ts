/*
 * Builds the title, message and buttons of the dialogs for a contact in the Deleted folder or the
 * graveyard. Nothing happens to the contact while they are built: each button calls one of the
 * operations passed in when it is pressed, and Cancel calls none.
 */
import type { Contact } from '../../contacts/contact';
import type { ConfirmAction } from '../../core/ui/ConfirmActionModal';
import type { ContactsListBoxProps } from './ContactsListBoxProps';

export interface Options {
  title: string;
  message: string;
  actions: ConfirmAction[];
}

/**
 * A name of spaces alone counts as no name, so the address is shown.
 */
const shownName = ({ name, uri }: Contact): string => name.trim() || uri;

/** What can become of somebody in the Deleted folder; `messages` are those that would go with the contact. */
export function deletedFolderOptions(
  contact: Contact,
  messages: number | null,
  operations: ContactsListBoxProps,
): Options {
  // Null and 0 both leave the messages unmentioned; 1 gives ", with its 1 message" and 3 gives ",
  // with its 3 messages".
  const loss = messages ? `, with its ${messages} message${messages === 1 ? '' : 's'}` : '';
  return {
    title: 'Delete contact?',
    message: `${shownName(contact)}\n\nSend to graveyard permanently deletes this contact and removes it from the server${loss}.`,
    actions: [
      { label: 'Restore', onPress: () => void operations.reviveContact(contact) },
      { label: 'Edit', onPress: () => operations.editDeletedContact(contact) },
      { label: 'Block', onPress: () => void operations.blockDeletedContact(contact) },
      {
        label: 'Send to graveyard',
        destructive: true,
        // This operation takes a list of addresses, unlike its neighbours, which take the contact
        // itself.
        onPress: () => void operations.hardDeleteContacts([contact.uri]),
      },
      { label: 'Cancel', cancel: true },
    ],
  };
}

export const graveyardOptions = (contact: Contact, operations: ContactsListBoxProps): Options => ({
  title: 'Graveyard contact',
  message: `${shownName(contact)}\n\nEject permanently removes the contact record from this device. This cannot be undone.`,
  actions: [
    { label: 'Revive', onPress: () => void operations.reviveContact(contact) },
    { label: 'Eject', destructive: true, onPress: () => void operations.ejectContact(contact) },
    { label: 'Cancel', cancel: true },
  ],
});
