import type { Contact } from '../contacts/contact';
import { operations } from '../core/operations';
import type { Nuvra } from '../core/Nuvra';
import type { Belongings } from '../foundation/belongings';
import { timestampedLog } from '../foundation/log';
import { generateServerId, isIpDomain, isLanAddress, localContactUris } from '../foundation/uriRules';
import { joinTogether, replicateMemberships } from './groupReplication';
import { isSameAddress } from '../contacts/conversationRows';
import type { ServerContact } from '../nuvrartc/types';
import { bringTogether } from './contactReconcile';
import type { Pass } from './Pass';
import { factsOfCard, factsOnServer } from './sharedFacts';
import type { WriteOutcome } from './serverWrites';

/** What the user changes on this phone goes to the server, one contact at a time. */
export const replication = operations({
  /** Until all of it has arrived, the contact's address stands in the queue. Never fails. */
  async _abReplicateToServer(contact: Contact): Promise<void> {
    const { accountId, addressBookServer } = this.state;
    if (!addressBookServer || !accountId || !isServerAddress(contact.uri)) return;
    await this._abQueue.add(this._abRules.normalizeUri(contact.uri));
    await this._abWriteQueue();
  },

  /** One contact after the other: nobody who is written waits for somebody else to be. */
  _abWriteQueue(): Promise<void> {
    const session = this._session;
    const queue = this._abQueue;
    this._abWriting = this._abWriting.then(async () => {
      for (;;) {
        await this._abAddressMoves;
        const address = session.lasts ? queue.next() : undefined;
        if (address === undefined) return;
        await writeQueued(this, address, session);
      }
    });
    return this._abWriting;
  },

  /** Writes the contact alone, without its groups. */
  async replicateContact(contact: Contact): Promise<void> {
    if (!this.state.addressBookServer || (await this._abIsDeletedContact(contact))) return;
    await writeContact(this, latest(this, contact));
  },

  /** Brings the contact's groups on the server in line with its tags. */
  async replicateGroup(contact: Contact, { only = null }: { only?: string[] | null } = {}): Promise<void> {
    if (this.state.addressBookServer) await replicateMemberships(this, latest(this, contact), only);
  },

  /** A contact that isn't stored yet is stored then. */
  async _abPutLocalContactToServer(contact: Contact): Promise<boolean> {
    const book = this._serverBook();
    if (!book || isLanAddress(contact.uri)) return false;
    const id = generateServerId();
    const payload = this._abServerContactPayload(contact, id);
    const label = `addContact ${this._abRules.localToServerUri(contact.uri)}`;
    const isDone = await this._abExec(label, (done) => book.addContact(payload, done), { kind: 'contact', id });
    if (isDone) await linkTo(this, contact, id, 'addressbook-migrate');
    return isDone;
  },

  /** For contacts that have just come to the server. What fails is repeated when the app starts anew. */
  async _abJoinGroups(contacts: readonly Contact[]): Promise<void> {
    if (!(await this._abEnsureFreshGroups('the groups of restored contacts'))) return;
    await joinTogether(
      this,
      contacts.map((contact) => latest(this, contact)),
    );
  },

  /** An address belongs to one contact: those of an edited one leave the others, once they are safely stored with it. */
  _abConsolidateExistingUris(contact: Contact, saved: Promise<boolean>, had: readonly string[] = []): Promise<void> {
    const session = this._session;
    const moved = saved
      .then((isSaved) => (isSaved ? moveAddresses(this, contact, had, session) : undefined))
      .catch((error: Error) => console.log('[ab] [uri-steal] error', error.message));
    this._abAddressMoves = Promise.all([this._abAddressMoves, moved]).then(() => undefined);
    return moved;
  },
});

const isServerAddress = (address: string): boolean =>
  Boolean(address) && !isIpDomain(address) && !isLanAddress(address);

const latest = (root: Nuvra, contact: Contact): Contact => root.contactIndex.get(contact.id) ?? contact;

async function replicate(root: Nuvra, contact: Contact): Promise<WriteOutcome> {
  try {
    // Whoever is in the Deleted folder is edited there.
    if (contact.deletedTimestamp && !contact.deleted) return await updateDeletedContact(root, contact);
    if (await root._abIsDeletedContact(contact)) return 'done';
    const written = await writeContact(root, contact);
    return written === 'done' ? await replicateMemberships(root, latest(root, contact), null) : written;
  } catch (error) {
    console.log('[ab] [replicate] error', (error as Error).message);
    return 'failed';
  }
}

/** The server has it, or will never take it. */
const isOver = (outcome: WriteOutcome): boolean => outcome === 'done' || outcome === 'refused';

/** Links a card to the server's contact; one that isn't stored yet is stored. */
export async function linkTo(
  root: Nuvra,
  contact: Contact,
  id: string,
  reason: 'addressbook-migrate' | 'addressbook-replicate-id',
): Promise<void> {
  if (root.contactIndex.get(contact.id)) await root.changeContact(contact.id, () => ({ remote_id: id }), reason);
  else await root.saveNuvraContact(contact.uri, Object.assign(contact, { remote_id: id }), reason);
}

async function writeContact(root: Nuvra, contact: Contact): Promise<WriteOutcome> {
  const book = root._serverBook();
  if (!book || !isServerAddress(contact.uri)) return 'done';
  const { normalizeUri, localToServerUri } = root._abRules;
  const facts = [root._abContactAttributes(contact), contact.tags, Object.keys(contact.localProperties ?? {})];
  const [attributes, tags, properties] = facts.map((fact) => JSON.stringify(fact));
  timestampedLog(
    `[ab] [put] replicate ${normalizeUri(contact.uri)} attrs=${attributes} tags=${tags} lp_keys=${properties}`,
  );
  const address = localToServerUri(contact.uri);
  const update = async (id: string, note = ''): Promise<WriteOutcome> => {
    const card = latest(root, contact);
    const payload = root._abServerContactPayload(card, id);
    const outcome = await root._abWrite(
      null,
      `updateContact ${address}${note}`,
      (done) => book.updateContact(payload, done),
      { kind: 'contact', id },
    );
    if (outcome === 'done') await noteWritten(root, card, payload);
    return outcome;
  };
  const held = contact.remote_id ? book.getContact(contact.remote_id) : null;
  if (contact.remote_id) {
    if (held) await bringTogether(root, contact, held);
    return update(contact.remote_id);
  }
  const existing = root._abFindServerContactByUri(contact);
  if (existing) {
    await bringTogether(root, contact, existing);
    const outcome = await update(existing.id, ' (link-existing)');
    await linkTo(root, contact, existing.id, 'addressbook-replicate-id');
    return outcome;
  }
  const id = generateServerId();
  const payload = root._abServerContactPayload(contact, id);
  const outcome = await root._abWrite(null, `addContact ${address}`, (done) => book.addContact(payload, done), {
    kind: 'contact',
    id,
  });
  if (outcome === 'done') {
    await linkTo(root, contact, id, 'addressbook-replicate-id');
    await noteWritten(root, contact, payload);
  }
  return outcome;
}

/** From now on, what differs from this was changed by somebody. */
async function noteWritten(root: Nuvra, card: Contact, payload: ServerContact): Promise<void> {
  const isOwn = isSameAddress(card.uri, root.state.accountId);
  const seen = root._abSeenContacts;
  await seen.open();
  seen.note(card.id, payload.id, factsOnServer(root, payload, factsOfCard(root, card), isOwn));
  await seen.store();
}

async function updateDeletedContact(root: Nuvra, contact: Contact): Promise<WriteOutcome> {
  const book = root._serverBook();
  const copy = root._abFindServerContactByUri(contact);
  if (!book || !copy) {
    const address = root._abRules.normalizeUri(contact.uri);
    timestampedLog(`[ab] [put] ${address} is deleted and not on the server: edited here only`);
    return 'done';
  }
  await bringTogether(root, contact, copy);
  contact = latest(root, contact);
  return root._abWrite(
    null,
    `updateContact ${root._abRules.localToServerUri(contact.uri)} (in Deleted)`,
    (done) => book.updateContact(root._abServerContactPayload(contact, copy.id), done),
    { kind: 'contact', id: copy.id },
  );
}

async function writeQueued(root: Nuvra, address: string, session: Belongings, underway: string[] = []): Promise<void> {
  const queue = root._abQueue;
  const card = cardAt(root, address);
  queue.try(address);
  if (!card) return queue.remove(address);
  // Whoever gives up an address comes first: two contacts with the same one would be taken for duplicates.
  for (const giver of giversTo(root, card)) {
    if (underway.includes(giver) || giver === address) continue;
    if (!queue.isTried(giver)) await writeQueued(root, giver, session, [...underway, address]);
    if (!session.lasts || queue.has(giver)) return;
  }
  const outcome = await replicate(root, card);
  if (!session.lasts) return;
  if (!isOver(outcome))
    return timestampedLog('[ab] [put] replicate could not reach server — queued for retry:', address);
  if (!queue.isTried(address)) return; // it has changed again
  await queue.remove(address);
  // A run that came meanwhile has passed over the contact.
  if (!root._abLeftAlone.delete(address)) return;
  if (root._abFlush) root._abFlush.isPassedOver = true;
  else root._abMaybeRun('change written');
}

const cardAt = (root: Nuvra, address: string): Contact | undefined =>
  root._holdersOf(address).find(({ uri }) => root._abRules.normalizeUri(uri) === address);

/** Who had an address of this contact on the server, and hasn't here any more. */
function giversTo(root: Nuvra, card: Contact): string[] {
  const { normalizeUri, normServerUri } = root._abRules;
  const index = root._abIndexOfServer();
  const formsOf = (one: Contact): string[] => localContactUris(one).map(normServerUri);
  return formsOf(card).flatMap((address) =>
    index
      .find(address)
      .filter(({ id }) => id !== card.remote_id)
      .flatMap(({ id }) => root.state.allContacts.find(({ remote_id }) => remote_id === id) ?? [])
      .filter((other) => other.id !== card.id && !formsOf(other).includes(address))
      .map(({ uri }) => normalizeUri(uri))
      .filter((other) => root._abQueue.has(other)),
  );
}

/** On this phone: what it changes reaches the server as all changes do. */
async function moveAddresses(
  root: Nuvra,
  contact: Contact,
  had: readonly string[],
  session: Belongings,
): Promise<void> {
  const taken = new Set(localContactUris(contact).filter((address) => !had.includes(address)));
  if (taken.size === 0) return;
  const others = root.state.allContacts.filter(
    (other) => other.id !== contact.id && localContactUris(other).some((address) => taken.has(address)),
  );
  for (const other of others) {
    if (!session.lasts) return; // whoever signs in next may know the same people
    await giveUpAddresses(root, other, (address) => taken.has(address));
  }
}

/** Puts contacts to the server that it has never seen. Many at once: each group is written once. */
export function putContacts(pass: Pass, contacts: readonly Contact[]): Promise<void> {
  const turn = pass.root._abWriting.then(() => putAll(pass, contacts));
  pass.root._abWriting = turn.catch(() => undefined);
  return turn;
}

async function putAll(pass: Pass, contacts: readonly Contact[]): Promise<void> {
  const { root } = pass;
  const queue = root._abQueue;
  const addressOf = ({ uri }: Contact): string => root._abRules.normalizeUri(uri);
  const puttable = contacts.filter(({ uri }) => isServerAddress(uri));
  if (puttable.length === 0) return;
  await queue.add(...puttable.map(addressOf));
  const written: Contact[] = [];
  const put = async (contact: Contact): Promise<void> => {
    timestampedLog('[ab] [get] put local-not-put → server', addressOf(contact));
    const present = latest(root, contact);
    const isDeleted = await root._abIsDeletedContact(present);
    const outcome = isDeleted ? 'done' : await writeContact(root, present);
    if (isOver(outcome)) written.push(contact);
    else timestampedLog('[ab] [put] replicate could not reach server — queued for retry:', addressOf(contact));
  };
  await pass.together(puttable, put, 'live put aborted');
  const outcome = await joinTogether(
    root,
    written.map((contact) => latest(root, contact)),
  );
  if (isOver(outcome)) await queue.remove(...written.map(addressOf));
}

/** Without an address left, the contact goes. */
async function giveUpAddresses(root: Nuvra, contact: Contact, isLost: (address: string) => boolean): Promise<void> {
  const left = localContactUris(contact).filter((address) => !isLost(address));
  const [uri] = left;
  if (!uri) {
    timestampedLog(`[ab] [uri-steal] ${contact.uri || contact.id} left with no URI after move → delete`);
    return root.deleteNuvraContact(contact, { force: true, reason: 'uri-steal' });
  }
  await root.changeContact(contact.id, () => ({ uri, uris: left }), 'editContact');
  timestampedLog(`[ab] [uri-steal] removed shared URI(s) from contact; re-homed to ${uri} (${left.length} left)`);
}
