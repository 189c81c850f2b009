import type { TestNumber } from '../accounts/signingIn/serverConfiguration';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { belongsToStranger } from '../messaging/conversation/conversationPage';
import { hasTag, withTag } from './contactTags';
import { asAcquaintance } from './strangers';

/** A test number nobody called yet stands below everybody the user knows. */
const TEST_NUMBER_AGE_MS = 90 * 24 * 60 * 60 * 1000;

/** Contacts that nobody added by hand. */
export const chatContacts = operations({
  /** Whoever wrote to the account gets a contact, unless the user has removed it for good. */
  async addChatContacts(): Promise<void> {
    if (!this.state.accountId) return;
    const [senders, removed] = await Promise.all([this.getChatContacts(), removedAddresses(this)]);
    for (const [address, date] of senders) {
      if (removed.has(address.toLowerCase()) || this.lookupContact(address)) continue;
      const contact = this.newContact(address, address, { src: 'chatContacts' });
      if (!contact) continue;
      const text = await this._lastTextMessageFor(contact);
      const conversation = { account: this.state.accountId, addresses: this.getAllContactUris(contact) };
      const isStrangers = await belongsToStranger(this, conversation).catch(() => true);
      if (this.lookupContact(contact.uri)) continue;
      Object.assign(contact, text, { timestamp: date });
      // What the user has written to them may come from a backup.
      if (!isStrangers) Object.assign(contact, asAcquaintance(contact, 'outgoingMessage'));
      void this.saveNuvraContact(contact.uri, contact, 'chat');
    }
  },

  /** Who has written to the account, and when last. */
  async getChatContacts(): Promise<Map<string, Date>> {
    try {
      // Steps from sender to sender through the index: reading every message would take seconds.
      const answer = await this.ExecuteQuery(
        `with senders as (select distinct from_uri from messages where account = ?1)
          select from_uri, (
            select unix_timestamp from messages
            where account = ?1 and from_uri = senders.from_uri and to_uri = ?1 and ifnull(deleted, 0) = 0
            order by unix_timestamp desc limit 1
          ) as latest from senders where latest is not null`,
        [this.state.accountId],
      );
      return new Map(rowsOf(answer).map((row) => [String(row['from_uri']), new Date(Number(row['latest']) * 1000)]));
    } catch (error) {
      timestampedLog('Failed to get recent contacts:', (error as Error).message);
      return new Map();
    }
  },

  /** Numbers that the server offers for trying things out. Known contacts are only marked. */
  createTestNumbers(): void {
    void this.waitForContactsLoaded().then(() => this.state.testNumbers.forEach(this._createTestNumber));
  },

  _createTestNumber({ name, uri }: TestNumber): void {
    const contact = uri ? this.newContact(uri, name, { src: 'init' }) : null;
    if (!contact) return;
    const known = this.lookupContact(contact.uri);
    if (!known) {
      contact.tags = ['test'];
      contact.timestamp = new Date(Date.now() - TEST_NUMBER_AGE_MS);
      void this.saveNuvraContact(contact.uri, contact, 'init uri');
    } else if (!hasTag(known, 'test') || !known.name) {
      const origin = known.name ? 'init tags' : 'init name';
      known.tags = withTag(known.tags, 'test');
      known.name ||= name;
      void this.saveNuvraContact(known.uri, known, origin);
    }
  },
});

async function removedAddresses(root: Nuvra): Promise<Set<string>> {
  try {
    const answer = await root.ExecuteQuery('select lower(uri) as uri from contacts where account = ? and deleted = 1', [
      root.state.accountId,
    ]);
    return new Set(rowsOf(answer).map((row) => String(row['uri'])));
  } catch {
    return new Set();
  }
}
