import type { Nuvra } from '../core/Nuvra';
import { storedForms } from '../calls/callerRules';
import { operations } from '../core/operations';
import { normalizeAnonymousUri } from '../foundation/addresses';
import { timestampedLog } from '../foundation/log';
import type { Contact } from './contact';
import { withChange } from './contactLists';
import { hasTag } from './contactTags';
import type { SaveReason } from './saveReasons';

export const contactLookup = operations({
  /** Runs whenever the list is replaced. */
  buildContactIndex(): void {
    this.contactIndex.follow(this.state.allContacts);
  },

  /** By any address or id; a telephone number in any of its forms. */
  lookupContact(address: string, create = false, save = false): Contact | null {
    const known = this.lookupContacts(address).at(-1);
    if (known || !create) return known ?? null;
    const contact = this.newContact(normalizeAnonymousUri(address));
    // Only its written form was new.
    const stored = contact && this.contactIndex.get(contact.uri);
    if (!contact || stored) return stored ?? null;
    if (save) {
      this.contactIndex.expect(contact);
      void this.saveNuvraContact(contact.uri, contact, 'lookup');
    }
    return contact;
  },

  /** Whose address it is: those who have it as their main one, else those who list it. */
  lookupContacts(address: string): Contact[] {
    const holders = this._holdersOf(address);
    if (holders.length < 2) return holders;
    const forms = formsOf(this, address);
    const owners = holders.filter(({ id, uri }) => forms.includes(id) || forms.includes(uri));
    return owners.length > 0 ? owners : holders;
  },

  /** Everybody who lists the address, or has the id. */
  _holdersOf(address: string): Contact[] {
    const find = (one: string): Contact[] => [
      ...new Set(formsOf(this, one).flatMap((form) => this.contactIndex.getAll(form))),
    ];
    const holders = find(address);
    // A number may be written as it is dialled at home.
    return holders.length > 0 || !this._abRules.isPhoneNumber(address) ? holders : find(this._abStoredUri(address));
  },

  /**
   * The one rule for whom the user has blocked: by any address of a blocked contact, however it is written. A number in its one
   * form may be another contact's, and still rings from the same telephone.
   */
  isBlockedUri(address: string): boolean {
    const forms = storedForms(address, this.state.accountId, this.getEffectivePstnRules());
    return forms.flatMap((form) => this.lookupContacts(form)).some((contact) => hasTag(contact, 'blocked'));
  },

  /** Names a contact that has only its address for a name, and answers it. Null when nothing changed. */
  applyPushDisplayName(address: string, name: string, origin: SaveReason = 'pushDisplayName'): Contact | null {
    const contact = this._abNameIsEcho(name, address) ? null : this.lookupContact(address);
    if (!contact || contact.localProperties?.named || !this._abNameIsEcho(contact.name, contact.uri)) return null;
    contact.name = name;
    timestampedLog('[contacts] named by a push or call:', address, name, origin);
    void this.saveNuvraContact(contact.uri, contact, origin);
    return contact;
  },

  /** Changes what is shown, and stores nothing. */
  updateContactInState(contact: Contact): void {
    this.setState(({ allContacts }) => ({ allContacts: withChange(allContacts, contact.id, contact) }));
  },

  matchContact(entry: { uri: string; name?: string }, term = '', byName = true): boolean {
    const searched = term.toLowerCase();
    if (entry.uri.toLowerCase().startsWith(searched)) return true;
    return byName && Boolean(entry.name?.toLowerCase().includes(searched));
  },
});

function formsOf(root: Nuvra, address: string): string[] {
  const plain = normalizeAnonymousUri(address);
  return [plain, ...root._phoneNumberVariants(plain)];
}
