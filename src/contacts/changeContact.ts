import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { Contact } from './contact';
import { changeStatement, type StoredField } from './contactRow';
import { storedTags, withoutStar } from './contactTags';
import { isSameAddress } from './conversationRows';
import { noteChanged } from './recordVersions';
import type { SaveReason } from './saveReasons';
import { asAcquaintance, isForAll } from './strangers';

export type ContactChange = Partial<Pick<Contact, StoredField>>;

export const changingContacts = operations({
  /**
   * Changes a contact that is stored already. `change` gets the record as it is by then, and answers the fields that
   * shall be different, or null: nothing else is written, so no other change is lost. Changes of one contact wait for
   * each other. Completes when they are stored and shown, and never fails: the answer tells whether they are. They are also
   * stored when the user signs out right after it.
   */
  async changeContact(
    id: string,
    change: (present: Contact) => ContactChange | null,
    reason: SaveReason,
  ): Promise<boolean> {
    await this.waitForContactsLoaded();
    const { accountId: account } = this.state;
    const { nuvra: present } = this.app; // of the same account, when the user has signed out and in again
    if (present !== this && present._isSignedIn(account)) return present.changeContact(id, change, reason);
    try {
      return await this._contactTurns.take(id, async () => {
        const contact = account ? this.contactIndex.get(id) : undefined;
        if (!contact) return notChanged('there is no such contact:', id, reason);
        const changed = settleChange(this, contact, change(contact) ?? {}, reason);
        if (!changed) return notChanged('the address is unusable:', id, reason);
        return Object.keys(changed).length === 0 || (await storeChange(this, contact, changed, account, reason));
      });
    } catch (error) {
      return notChanged((error as Error).message, id, reason);
    }
  },
});

/** The same rules hold as for a whole record. Null when nobody can be reached at the new address. */
function settleChange(root: Nuvra, contact: Contact, change: ContactChange, reason: SaveReason): ContactChange | null {
  const settled = root.sanitizeContact(change.uri ?? contact.uri, { ...contact, ...change });
  if (!settled) return null;
  settled.tags = storedTags(settled.tags);
  const unstarred = withoutStar(contact.tags, settled);
  Object.assign(settled, unstarred);
  const known = asAcquaintance(settled, reason);
  Object.assign(settled, known);
  const hasMoved = !isSameAddress(settled.uri, contact.uri);
  if (hasMoved && change.publicKey === undefined) root._forgetKeyOfFormerAddress(settled);
  const clearsKey = 'publicKey' in change && !change.publicKey?.trim() && contact.publicKey?.trim();
  const fields = (Object.keys({ ...change, ...unstarred, ...known }) as StoredField[]).filter(
    (field) => field !== 'publicKey' || !clearsKey || reason === 'deletePublicKey',
  );
  if (hasMoved && !fields.includes('publicKey')) fields.push('publicKey');
  return Object.fromEntries(fields.map((field) => [field, settled[field]]));
}

function notChanged(why: string, who: string, reason: SaveReason): false {
  timestampedLog('[contacts] not changed,', why, who, reason);
  return false;
}

async function storeChange(
  root: Nuvra,
  before: Contact,
  change: ContactChange,
  account: string,
  reason: SaveReason,
): Promise<boolean> {
  const contact = { ...before, ...change };
  const isKnownNow = Boolean(before.localProperties?.isStranger) && !contact.localProperties?.isStranger;
  const isShared = isForAll(contact, reason, isKnownNow);
  if (isShared) await root._abExpectChange(contact);
  const row = { ...contact, photo: root._abPersistablePhoto(contact.photo) };
  const { text, values } = changeStatement(row, Object.keys(change) as StoredField[], account);
  const { rowsAffected } = await root.ExecuteQuery(text, values);
  if (rowsAffected === 0) return notChanged('it is not stored:', contact.uri, reason);
  timestampedLog('[contacts] changed', contact.uri, Object.keys(change).join(), reason);
  if (change.name !== undefined || change.uri) root.updateDisplayNameInNativeMap(contact.uri, contact.name);
  if (change.tags || change.uri) root.updateBypassDndInNativeMap(contact.uri, contact.tags);
  if (change.unread) root._tellNativeUnread(contact, reason);
  showChange(root, before, change);
  if (isShared) void root._abReplicateToServer(root.contactIndex.get(before.id) ?? contact);
  return true;
}

function showChange(root: Nuvra, { id, uri }: Contact, change: ContactChange): void {
  const present = root.contactIndex.get(id);
  if (!present) return;
  if (root._abBulkMode) return void noteChanged(Object.assign(present, change), change);
  const contact = noteChanged({ ...present, ...change }, change);
  root.setState(({ allContacts, selectedContact }) => ({
    allContacts: allContacts.map((one) => (one.id === id ? contact : one)),
    selectedContact: selectedContact?.id === id ? contact : selectedContact,
  }));
  root._deriveFromContact(contact);
  root._leaveFormerAddress(uri, contact.uri);
}
