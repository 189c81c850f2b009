import type { Contact } from '../contacts/contact';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { parseChatMetadata } from '../foundation/chatMetadata';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { Row } from '../platform/database';
import { newestBetween, VISIBLE } from './conversation/conversationQuery';
import { newestFirst } from './conversation/messageRules';
import { rowDate } from './messageRows';

export interface ContactChange {
  unread: string[];
  lastMessage: string | null;
  lastMessageId: string | null;
}

type Preview = Omit<ContactChange, 'unread'>;

/** How far back the list looks for something readable to show. */
const ROWS_TO_TRY = 20;
const COLUMNS = 'msg_id, content, content_type, metadata, direction, timestamp, unix_timestamp';
export const TEXTS = { text: `content_type in ('text/plain', 'text/html') and ${VISIBLE}`, values: [] };

/** What the contact list says of messages that are gone. */
export const contactPreviews = operations({
  /** Answers what changed, by contact id. */
  async _forgetInContacts(peers: Iterable<string>, ids: ReadonlySet<string>): Promise<Map<string, ContactChange>> {
    const changes = new Map<string, ContactChange>();
    for (const contact of new Set([...peers].flatMap((peer) => this.lookupContacts(peer)))) {
      const preview = await previewWithout(this, contact, ids);
      const unread = contact.unread.filter((id) => !ids.has(id));
      const { lastMessage, lastMessageId } = previewOf(contact);
      const isSame = preview.lastMessage === lastMessage && preview.lastMessageId === lastMessageId;
      if (unread.length === contact.unread.length && isSame) continue;
      changes.set(contact.id, { unread, ...preview });
      Object.assign(contact, { unread, ...preview });
      await this.saveNuvraContact(contact.uri, contact, 'messages-deleted');
    }
    return changes;
  },

  /** The newest text that can be read; both null without one. */
  async _lastTextMessageFor(contact: Contact): Promise<Preview> {
    const conversation = { account: this.state.accountId, addresses: this.getAllContactUris(contact) };
    const { text, values } = newestBetween(conversation, COLUMNS, TEXTS, ROWS_TO_TRY);
    try {
      const texts = rowsOf(await this.ExecuteQuery(text, values))
        .map(asMessage)
        .sort(newestFirst);
      // The newest may be a reaction, which says nothing without the text that it is about.
      for (const message of texts) {
        const isReadable = message.text && !message.text.startsWith('-----BEGIN PGP');
        const lastMessage = isReadable ? this.buildLastMessage(message) : null;
        if (lastMessage !== null) return { lastMessage, lastMessageId: message._id };
      }
    } catch (error) {
      timestampedLog('[message] no preview for', contact.uri, (error as Error).message);
    }
    return { lastMessage: null, lastMessageId: null };
  },
});

const previewOf = ({ lastMessage = null, lastMessageId = null }: Contact): Preview => ({
  lastMessage,
  lastMessageId,
});

const asMessage = (row: Row): ChatMessage => ({
  _id: String(row['msg_id']),
  key: String(row['msg_id']),
  text: String(row['content'] ?? ''),
  contentType: String(row['content_type']),
  createdAt: rowDate(row),
  direction: row['direction'] === 'incoming' ? 'incoming' : 'outgoing',
  user: {},
  metadata: parseChatMetadata(String(row['metadata'])) ?? {},
});

/** What stands in the list may also be a text from before the last message, when that is a picture. */
async function previewWithout(root: Nuvra, contact: Contact, ids: ReadonlySet<string>): Promise<Preview> {
  const before = previewOf(contact);
  const isLastGone = ids.has(before.lastMessageId ?? '');
  if (!isLastGone && !before.lastMessage) return before;
  const text = await root._lastTextMessageFor(contact);
  const now = previewOf(contact);
  if (now.lastMessageId !== before.lastMessageId) return now; // another message has come meanwhile
  return isLastGone ? text : { ...now, lastMessage: text.lastMessage };
}
