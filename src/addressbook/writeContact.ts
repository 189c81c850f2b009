import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { timestampedLog } from '../foundation/log';
import { generateServerId, isIpDomain, isLanAddress } from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import { bringTogether, noteSeen } from './bringTogether';
import type { WriteOutcome } from './serverWrites';

export const isServerAddress = (address: string): boolean =>
  Boolean(address) && !isIpDomain(address) && !isLanAddress(address);

export const latest = (root: Nuvra, contact: Contact): Contact => root.contactIndex.get(contact.id) ?? contact;

/** Writes the contact alone, without its groups, and links it to the server's. */
export async function writeContact(root: Nuvra, contact: Contact): Promise<WriteOutcome> {
  const book = root._serverBook();
  if (!book || !isServerAddress(contact.uri)) return 'done';
  const facts = [root._abContactAttributes(contact), contact.tags, Object.keys(contact.localProperties ?? {})];
  const [attributes, tags, properties] = facts.map((fact) => JSON.stringify(fact));
  timestampedLog(
    `[ab] [put] replicate ${root._abRules.normalizeUri(contact.uri)} attrs=${attributes} tags=${tags} lp_keys=${properties}`,
  );
  if (contact.remote_id) return update(root, contact, contact.remote_id);
  const existing = root._abFindServerContactByUri(contact);
  if (!existing) return addContact(root, contact, 'addressbook-replicate-id');
  const outcome = await update(root, contact, existing.id, ' (link-existing)');
  await linkTo(root, contact, existing.id, 'addressbook-replicate-id');
  return outcome;
}

/** Whoever is in the Deleted folder is edited there. */
export async function writeDeletedContact(root: Nuvra, contact: Contact): Promise<WriteOutcome> {
  const copy = root._abFindServerContactByUri(contact);
  if (copy) return update(root, contact, copy.id, ' (in Deleted)');
  const address = root._abRules.normalizeUri(contact.uri);
  timestampedLog(`[ab] [put] ${address} is deleted and not on the server: edited here only`);
  return 'done';
}

/** First, what other devices have written there comes here: the whole contact is replaced. */
async function update(root: Nuvra, contact: Contact, id: string, note = ''): Promise<WriteOutcome> {
  const book = root._serverBook()!;
  const { _session: session } = root;
  const { remote_id: linkedTo } = contact;
  await bringTogether(root, contact, id);
  if (!session.lasts) return 'failed'; // the book is another account's by now
  const card = latest(root, contact);
  const payload = root._abServerContactPayload(card, id);
  const outcome = await root._abWrite(
    null,
    `updateContact ${root._abRules.localToServerUri(card.uri)}${note}`,
    (done) => book.updateContact(payload, done),
    { kind: 'contact', id },
  );
  if (outcome === 'done') await noteWritten(root, card, payload);
  const present = latest(root, card);
  // Another device has made one of two, and deleted the one that was written to.
  const isElsewhere = outcome === 'refused' && Boolean(present.remote_id) && present.remote_id !== linkedTo;
  return isElsewhere ? writeContact(root, present) : outcome;
}

type LinkReason = 'addressbook-migrate' | 'addressbook-replicate-id';

/** As somebody new, whoever else has the address. */
export async function addContact(root: Nuvra, contact: Contact, reason: LinkReason): Promise<WriteOutcome> {
  const book = root._serverBook()!;
  const id = generateServerId();
  const payload = root._abServerContactPayload(contact, id);
  const outcome = await root._abWrite(
    null,
    `addContact ${root._abRules.localToServerUri(contact.uri)}`,
    (done) => book.addContact(payload, done),
    { kind: 'contact', id },
  );
  if (outcome !== 'done') return outcome;
  await linkTo(root, contact, id, reason);
  await noteWritten(root, contact, payload);
  return outcome;
}

/** What the server has now is what was written. */
async function noteWritten(root: Nuvra, card: Contact, payload: ServerContact): Promise<void> {
  await root._abSeenContacts.open();
  noteSeen(root, card, payload);
  await root._abSeenContacts.store();
}

/** One that isn't stored yet is stored. */
async function linkTo(root: Nuvra, contact: Contact, id: string, reason: LinkReason): Promise<void> {
  if (root.contactIndex.get(contact.id)) await root.changeContact(contact.id, () => ({ remote_id: id }), reason);
  else await root.saveNuvraContact(contact.uri, Object.assign(contact, { remote_id: id }), reason);
}
