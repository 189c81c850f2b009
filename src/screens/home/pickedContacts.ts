/*
 * Long presses and the bulk buttons of the contact list end here, and the current contactsFilter
 * decides what they do: the same delete button moves people to the deleted, asks about deleting
 * them for good, or ejects them from the graveyard. Merging and both final deletions go through
 * _ask, which puts a question into the confirmDialog state and runs the action only once it is
 * confirmed. The work itself is done by functions from the properties.
 */
import type { Contact } from '../../contacts/contact';
import { isDeletedContact } from '../../contacts/deletionMarks';
import type { ConfirmAction } from '../../core/ui/ConfirmActionModal';
import { isPhoneNumber } from '../../foundation/addresses';
import { userPart } from '../../foundation/addressParts';
import { matchContact } from '../contacts/contactListRules';
import { deleteForeverQuestion, deletePermanentlyQuestion, mergeQuestion } from './confirmations';
import { homeOperations } from './homeOperations';
import { isPickingReceivers } from './homeRules';

const addressesOf = (contacts: Contact[]): string[] => contacts.map(({ uri }) => uri);

/** What is done with several contacts at once. */
export const pickedContacts = homeOperations({
  /** In the folders of deleted people, all that are listed are picked: who looks there wants to tidy up. */
  handleLongPressContact(contact: Contact): void {
    const { allContacts, enterContactSelectMode, enterContactSelectModeAll, graveyardContacts } = this.props;
    const { contactsFilter, targetUri } = this.state;
    // The text in the search field narrows the folder, so people who don't match targetUri are not
    // picked along with the others.
    const found = (contacts: Contact[]): string[] =>
      addressesOf(contacts.filter((one) => matchContact(one, targetUri, [], this.props.pstnRules)));
    // Who is to receive or to join something must not end among those who are to be deleted.
    if (isPickingReceivers(this.props)) this.props.updateSelection(contact.uri);
    else if (contactsFilter === 'deleted') enterContactSelectModeAll(found(allContacts.filter(isDeletedContact)));
    else if (contactsFilter === 'graveyard') enterContactSelectModeAll(found(graveyardContacts));
    else enterContactSelectMode(contact);
  },

  handleBulkRestore(): void {
    const { restoreContacts, restoreGraveyardContacts, selectedContacts } = this.props;
    void (this.state.contactsFilter === 'graveyard' ? restoreGraveyardContacts : restoreContacts)(selectedContacts);
  },

  handleBulkMerge(): void {
    const { allContacts, exitContactSelectMode, mergeContacts, mergeKeeperId, selectedContacts: picked } = this.props;
    // The keeper is looked up only to be named in the question; mergeContacts gets just the picked
    // addresses. If nobody has that id, the name is an empty string.
    const keeper = allContacts.find(({ id }) => id === mergeKeeperId)?.uri ?? '';
    this._ask(mergeQuestion(picked.length, isPhoneNumber(keeper) ? userPart(keeper) : keeper), {
      label: 'Merge',
      onPress: () => {
        void mergeContacts(picked);
        // Selection mode ends without waiting for the merge, which already holds the addresses
        // that the question counted.
        void exitContactSelectMode();
      },
    });
  },

  handleContactDelete(): void {
    const { selectedContacts: picked, softDeleteContacts } = this.props;
    if (picked.length === 0) return;
    const { contactsFilter } = this.state;
    if (contactsFilter === 'graveyard') return this._confirmDeleteForever(picked);
    if (contactsFilter === 'deleted') return void this.confirmDeletePermanently(picked);
    void softDeleteContacts(picked);
    // The list goes back to no filter at once, without waiting for the deletion.
    this.setState({ contactsFilter: null });
  },

  _confirmDeleteForever(picked: string[]): void {
    const { ejectContacts, exitContactSelectMode, graveyardContacts } = this.props;
    // Decided before the question is asked: with a and b in the graveyard and both picked, nobody
    // is left, so the filter is cleared after ejecting instead of showing an empty folder.
    const isEmptied = graveyardContacts.every(({ uri }) => picked.includes(uri));
    this._ask(deleteForeverQuestion(picked.length), {
      label: 'Delete forever',
      destructive: true,
      onPress: () => {
        void ejectContacts(picked);
        void exitContactSelectMode();
        if (isEmptied) this.setState({ contactsFilter: null });
      },
    });
  },

  async confirmDeletePermanently(picked: string[]): Promise<void> {
    // A count that fails becomes null, and the question is asked all the same.
    const messages = await this.props.deletedContactsMessageCount(picked).catch(() => null);
    if (this.props.selectedContact) return; // a chat has opened meanwhile
    this._ask(deletePermanentlyQuestion(picked.length, messages), {
      label: 'Delete',
      destructive: true,
      onPress: () => void this.props.hardDeleteContacts(picked),
    });
  },

  _ask(
    question: { title: string; message: string },
    action: Required<Pick<ConfirmAction, 'label' | 'onPress'>> & ConfirmAction,
  ): void {
    // The dialog closes before the action runs; the other way round, a question asked by the
    // action itself would be wiped out again.
    const answer = (): void => {
      this.closeConfirmDialog();
      action.onPress();
    };
    const cancel: ConfirmAction = { label: 'Cancel', cancel: true, onPress: this.closeConfirmDialog };
    // The wrapped onPress has to come after the spread action, or the bare one would win and leave
    // the dialog open.
    this.setState({ confirmDialog: { ...question, actions: [{ ...action, onPress: answer }, cancel] } });
  },

  closeConfirmDialog(): void {
    this.setState({ confirmDialog: null });
  },
});
