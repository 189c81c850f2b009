import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { Contact } from './contact';
import { isSameAddress } from './conversationRows';
import { type Counted, keeperFirst, merged, mergedAddresses, type Selected } from './mergeRules';

/** Making one contact out of several. Messages stay where they are: the one that is kept has all addresses. */
export const contactMerge = operations({
  async mergeContacts(addresses: string[], keeperId = ''): Promise<void> {
    const selection = selected(this, addresses);
    const session = this._session;
    if (selection.length < 2) return;
    try {
      const [kept, ...others] = await keeperAndOthers(this, selection, keeperId);
      if (!session.lasts) return;
      const keeper = kept ?? this.newContact(mergedAddresses(selection)[0] ?? '', null, { src: 'merge' });
      if (!keeper) return;
      Object.assign(keeper, merged(keeper, selection, this._abRules.isUriEcho));
      // Until the keeper has them on disk, the addresses are safe only with the others.
      if (!(await this.saveNuvraContact(keeper.uri, keeper, 'editContact'))) return;
      for (const contact of others) {
        if (!session.lasts) return; // whoever signs in next may know the same people
        await deleteMerged(this, contact);
      }
      this.exitContactSelectMode();
      await this.loadNuvraContacts('merge', true);
    } catch (error) {
      timestampedLog('[contacts] merge failed:', error);
    }
  },

  async _previewMerge(): Promise<void> {
    const { selectedContacts } = this.state;
    if (selectedContacts.length < 2) return;
    try {
      const [keeper] = await keeperAndOthers(this, selected(this, selectedContacts));
      // A later choice has its own preview.
      if (this.state.selectedContacts === selectedContacts) this.setState({ mergeKeeperId: keeper?.id ?? null });
    } catch (error) {
      timestampedLog('[contacts] no preview of the merge:', error);
    }
  },
});

async function deleteMerged(root: Nuvra, contact: Contact): Promise<void> {
  try {
    await root.deleteNuvraContact(contact, { reason: 'merge-loser' });
  } catch (error) {
    timestampedLog('[contacts]', contact.uri, 'was merged but not deleted:', error);
  }
}

/** Without the account itself: a contact that has its address would own every message. */
function selected(root: Nuvra, addresses: readonly string[]): Selected[] {
  const selection = addresses.map((address) => ({ address, contact: root.lookupContact(address) }));
  return selection.filter(({ address, contact }) => !isSameAddress(contact?.uri ?? address, root.state.accountId));
}

/** Of the contacts that are stored, the one to keep first: by their messages, unless that is known. */
async function keeperAndOthers(root: Nuvra, selection: readonly Selected[], keeperId = ''): Promise<Contact[]> {
  const stored = new Set(root.state.allContacts.map(({ id }) => id));
  const contacts = new Map(selection.flatMap(({ contact }) => (contact ? [[contact.id, contact]] : [])));
  const counted: Counted[] = [];
  for (const contact of contacts.values())
    if (stored.has(contact.id)) counted.push({ contact, messages: await root.contactMessageCount(contact) });
  const sorted = counted.sort(keeperFirst).map(({ contact }) => contact);
  return sorted.sort((one, other) => Number(other.id === keeperId) - Number(one.id === keeperId));
}
