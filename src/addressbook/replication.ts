import type { Contact } from '../contacts/contact';
import { isDeletedContact } from '../contacts/deletionMarks';
import { operations } from '../core/operations';
import type { Nuvra } from '../core/Nuvra';
import { timestampedLog } from '../foundation/log';
import { isLanAddress, localContactUris } from '../foundation/uriRules';
import { ContactWriter } from './ContactWriter';
import { joinTogether, replicateMemberships } from './groupReplication';
import type { Pass } from './Pass';
import type { WriteOutcome } from './serverWrites';
import { addContact, isServerAddress, latest, writeContact, writeDeletedContact } from './writeContact';

/** What the user changes on this phone goes to the server. */
export const replication = operations({
  /** The signed-in account's. */
  get _abWriter(): ContactWriter {
    if (this._abMadeWriter?.session !== this._session)
      this._abMadeWriter = new ContactWriter(this._abQueue, this._session, {
        write: (address) => writeQueued(this, address),
        giversTo: (address) => giversTo(this, address),
        settled: () => this._abAddressMoves,
        roundOver: () => roundOver(this),
      });
    return this._abMadeWriter!;
  },

  /** Before a change is stored: an app that dies in the same instant finds it in the queue. */
  async _abExpectChange(...contacts: readonly Contact[]): Promise<void> {
    const addresses = contacts.flatMap(({ uri }) => (isServerAddress(uri) ? this._abRules.normalizeUri(uri) : []));
    if (this.state.addressBookServer && this.state.accountId) await this._abWriter.expect(addresses);
  },

  /** Until all of it has arrived, the contact's address stands in the queue. Never fails. */
  async _abReplicateToServer({ uri }: Contact): Promise<void> {
    const { accountId, addressBookServer } = this.state;
    if (!addressBookServer || !accountId || !isServerAddress(uri)) return;
    const queue = this._abQueue;
    const address = this._abRules.normalizeUri(uri);
    await this._abWriter.changed(address);
    if (queue.has(address)) this._abScheduleFlushPendingPut();
  },

  /** Somebody has got addresses by becoming one with another card, and the server may never have seen them. */
  _abReplicateGained(contact: Contact): void {
    const { id, remote_id = '' } = contact;
    const seen = this._abSeenContacts.of(id, remote_id);
    const addresses = localContactUris(contact).map(this._abRules.normServerUri);
    if (seen && !addresses.every((address) => seen.addresses.includes(address)))
      void this._abReplicateToServer(contact);
  },

  /** Brings the contact's groups on the server in line with its tags. */
  async replicateGroup(contact: Contact, { only = null }: { only?: string[] | null } = {}): Promise<void> {
    if (this.state.addressBookServer) await replicateMemberships(this, latest(this, contact), only);
  },

  /** A contact that isn't stored yet is stored then. */
  async _abPutLocalContactToServer(contact: Contact): Promise<boolean> {
    if (!this._serverBook() || isLanAddress(contact.uri)) return false;
    return (await addContact(this, contact, 'addressbook-migrate')) === 'done';
  },

  /** For contacts that have just come to the server. What fails is repeated when the app starts anew. */
  async _abJoinGroups(contacts: readonly Contact[]): Promise<void> {
    if (!(await this._abEnsureFreshGroups('the groups of restored contacts'))) return;
    await joinTogether(
      this,
      contacts.map((contact) => latest(this, contact)),
    );
  },
});

/** The server has it, or will never take it. */
const isOver = (outcome: WriteOutcome): boolean => outcome === 'done' || outcome === 'refused';

const cardAt = (root: Nuvra, address: string): Contact | undefined =>
  root._holdersOf(address).find(({ uri }) => root._abRules.normalizeUri(uri) === address);

async function writeQueued(root: Nuvra, address: string): Promise<boolean> {
  const card = cardAt(root, address);
  if (!card) return true; // it has gone, or stands in the queue under another address
  const outcome = root._abWritesReady() ? await replicate(root, card) : 'held back';
  if (!isOver(outcome))
    timestampedLog('[ab] [put] replicate could not reach server — queued for retry:', address, `(${outcome})`);
  return isOver(outcome);
}

async function replicate(root: Nuvra, contact: Contact): Promise<WriteOutcome> {
  try {
    if (isDeletedContact(contact) && !contact.deleted) return await writeDeletedContact(root, contact);
    if (await root._abIsDeletedContact(contact)) return 'done';
    const written = await writeContact(root, contact);
    return written === 'done' ? await replicateMemberships(root, latest(root, contact), null) : written;
  } catch (error) {
    console.log('[ab] [replicate] error', (error as Error).message);
    return 'failed';
  }
}

function giversTo(root: Nuvra, address: string): string[] {
  if (root._abQueue.size < 2) return [];
  const { normalizeUri, normServerUri } = root._abRules;
  const { allContacts } = root.state;
  const index = root._abIndexOfServer();
  const formsOf = (contact: Contact): string[] => localContactUris(contact).map(normServerUri);
  const card = cardAt(root, address);
  if (!card) return [];
  return formsOf(card).flatMap((form) => {
    const holders = index.find(form).filter(({ id }) => id !== card.remote_id);
    const givers = holders.flatMap(({ id }) => allContacts.find(({ remote_id }) => remote_id === id) ?? []);
    return givers
      .filter((giver) => giver !== card && !formsOf(giver).includes(form))
      .map(({ uri }) => normalizeUri(uri))
      .filter((giver) => root._abQueue.has(giver));
  });
}

/** Runs that came meanwhile have left these contacts alone. However many they are, the book is read once after them. */
function roundOver(root: Nuvra): void {
  const queue = root._abQueue;
  const arrived = [...root._abLeftAlone].filter((address) => !queue.has(address));
  for (const address of arrived) root._abLeftAlone.delete(address);
  if (arrived.length > 0) root._abMaybeRun('changes written');
}

/** Puts contacts to the server that it has never seen. Many at once: each group is written once. */
export async function putContacts(pass: Pass, contacts: readonly Contact[]): Promise<void> {
  const { root } = pass;
  const addressOf = ({ uri }: Contact): string => root._abRules.normalizeUri(uri);
  const puttable = contacts.filter(({ uri }) => isServerAddress(uri));
  if (puttable.length === 0) return;
  await root._abWriter.together(puttable.map(addressOf), async () => {
    const written = await putAll(pass, puttable);
    const outcome = await joinTogether(
      root,
      written.map((contact) => latest(root, contact)),
    );
    return isOver(outcome) ? written.map(addressOf) : [];
  });
}

/** Answers those that the server has now. */
async function putAll(pass: Pass, contacts: readonly Contact[]): Promise<Contact[]> {
  const { root } = pass;
  const written: Contact[] = [];
  const put = async (contact: Contact): Promise<void> => {
    const address = root._abRules.normalizeUri(contact.uri);
    timestampedLog('[ab] [get] put local-not-put → server', address);
    const present = latest(root, contact);
    const outcome = (await root._abIsDeletedContact(present)) ? 'done' : await writeContact(root, present);
    if (isOver(outcome)) written.push(contact);
    else timestampedLog('[ab] [put] replicate could not reach server — queued for retry:', address);
  };
  await pass.together(contacts, put, 'live put aborted');
  return written;
}
