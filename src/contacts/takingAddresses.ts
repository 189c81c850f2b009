import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { localContactUris } from '../foundation/uriRules';
import type { Contact } from './contact';
import { withoutRights } from './contactTags';
import { exchangedWith } from './conversationRows';
import { withInheritance } from './saveRules';

/** Several people may list one address, as a family lists its landline. Whoever the user gives it to has it alone. */
export const takingAddresses = operations({
  /** Cards that are left without any address go: the contact has what they had. */
  _withCardsOfSameAddresses(contact: Contact, taken: readonly string[]): Contact {
    const isLeftWithout = (other: Contact): boolean =>
      other.id !== contact.id && localContactUris(other).every((address) => taken.includes(address));
    const others = taken.flatMap((address) => this._holdersOf(address)).filter(isLeftWithout);
    // The number may have gone to somebody new, who may do only what the user allows them now.
    const isNew = !this.contactIndex.get(contact.id);
    const former = [...new Set(others)].map((other) => (isNew ? { ...other, ...withoutRights(other) } : other));
    return former.reduce(withInheritance, contact);
  },

  /** The addresses leave everybody else, once they are safely stored with the contact. */
  _abConsolidateExistingUris(contact: Contact, taken: readonly string[], saved: Promise<boolean>): Promise<void> {
    const moved = saved
      .then((isSaved) => (isSaved ? leaveOthers(this, contact, taken) : undefined))
      .catch((error: Error) => console.log('[ab] [uri-steal] error', error.message));
    this._abAddressMoves = Promise.all([this._abAddressMoves, moved]).then(() => undefined);
    return moved;
  },
});

async function leaveOthers(root: Nuvra, { id }: Contact, taken: readonly string[]): Promise<void> {
  const session = root._session;
  const isLost = (address: string): boolean => taken.includes(address);
  const others = root.state.allContacts.filter((other) => other.id !== id && localContactUris(other).some(isLost));
  for (const other of others) {
    const marks = await unreadFrom(root, other, taken);
    if (!session.lasts) return; // whoever signs in next may know the same people
    await giveUp(root, other, isLost, marks);
    if (marks.length > 0)
      await root.changeContact(id, ({ unread }) => ({ unread: [...new Set([...unread, ...marks])] }), 'addressMoved');
  }
}

/** Messages and calls count where their address is. */
async function unreadFrom(root: Nuvra, { unread }: Contact, addresses: readonly string[]): Promise<string[]> {
  if (unread.length === 0) return [];
  const exchanged = exchangedWith(root.state.accountId, addresses);
  const query = `select msg_id, call_id from messages where ${exchanged.text}
    and (msg_id in (select value from json_each(?)) or call_id in (select value from json_each(?)))`;
  const marks = JSON.stringify(unread);
  const rows = rowsOf(await root.ExecuteQuery(query, [...exchanged.values, marks, marks]));
  const ids = new Set(rows.flatMap((row) => [row['msg_id'], row['call_id']]));
  return unread.filter((id) => ids.has(id));
}

/** Without an address left, the contact goes. */
async function giveUp(
  root: Nuvra,
  contact: Contact,
  isLost: (address: string) => boolean,
  marks: readonly string[],
): Promise<void> {
  const left = localContactUris(contact).filter((address) => !isLost(address));
  const [uri] = left;
  if (!uri) {
    timestampedLog(`[ab] [uri-steal] ${contact.uri || contact.id} left with no URI after move → delete`);
    return root.deleteNuvraContact(contact, { force: true, reason: 'uri-steal' });
  }
  const change = ({ unread }: Contact): Partial<Contact> => ({
    uri,
    uris: left,
    unread: unread.filter((id) => !marks.includes(id)),
  });
  await root.changeContact(contact.id, change, 'editContact');
  timestampedLog(`[ab] [uri-steal] removed shared URI(s) from contact; re-homed to ${uri} (${left.length} left)`);
}
