import type { MessageMetadata } from '../../contacts/contact';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import type { ChatMessage } from '../../foundation/chatMessage';
import { chunkArray } from '../../foundation/chunkArray';
import { FILE, isMessageAllowed, LOCATION, METADATA } from '../../foundation/contentTypes';
import { rowsOf } from '../../foundation/database';
import { isSealed } from '../../foundation/messageBody';
import { type MessageCategory, type MessageRow, sql2ChatMessage } from '../../foundation/messageConverters';
import type { Row } from '../../platform/database';
import { canonicalPeerUri } from '../peerAddresses';
import { storedRecords } from './conversationMetadata';
import {
  BUBBLES,
  type Conversation,
  type ConversationFilter,
  isFiltered,
  matching,
  newestBetween,
  VISIBLE,
} from './conversationQuery';

/** A stretch of a conversation as it was read. */
export interface ConversationPage {
  messages: ChatMessage[];
  /** What was said about them, oldest first. */
  records: MessageMetadata[];
  /** Their texts can't be read yet. Newest first. */
  sealed: MessageRow[];
  /** There are older messages than these; of what was filtered, only the newest were read. */
  hasOlder: boolean;
  /** What these answer and that is older: only to be quoted. Nothing in a filtered view. */
  quoted: ChatMessage[];
  /** The user has never written to the other side. */
  isStrangers: boolean;
}

const MOST_FILTERED = 10_000;
/** After so many, others get their turn. */
const CONVERTED_AT_ONCE = 200;
/** All that a bubble is made of. The armour of a text that was opened stays where it is. */
export const BUBBLE_COLUMNS = `msg_id, timestamp, unix_timestamp, content, content_type, metadata, sender, from_uri, to_uri, direction,
  related_msg_id, related_action, sent, received, pending, system, pinned, encrypted, call_id, disposition_notification`;

export const readingPages = operations({
  /** All that the filter lets through; without one the newest messages, `limit` of them. */
  async _readPage(
    conversation: Conversation,
    filter: ConversationFilter,
    limit: number,
    mostFiltered = MOST_FILTERED,
  ): Promise<ConversationPage> {
    const { text, values } = matching(filter);
    const wanted = { text: `${text} and ${BUBBLES}`, values };
    const query = newestBetween(conversation, BUBBLE_COLUMNS, wanted, isFiltered(filter) ? mostFiltered : limit + 1);
    const found = rowsOf(await this.ExecuteQuery(query.text, query.values)) as unknown as MessageRow[];
    const rows = isFiltered(filter) ? found : found.slice(0, limit);
    const shown = rows.filter(({ content, content_type }) => isMessageAllowed(content_type, content ?? ''));
    const places = shown.filter(({ content_type }) => content_type === LOCATION);
    const others = shown.filter(({ content_type }) => content_type !== LOCATION);
    const [messages, shared, records, isStrangers] = await Promise.all([
      this._convertRows(others, filter.category as MessageCategory),
      this._locationBubbles(places as unknown as Row[]),
      this._readRecords(conversation, shown),
      belongsToStranger(this, conversation),
    ]);
    const quoted = isFiltered(filter) ? [] : await readQuoted(this, conversation, rows, records);
    return {
      isStrangers,
      quoted,
      messages: [...messages, ...shared],
      records,
      sealed: others.filter(isSealed),
      hasOlder: found.length > rows.length || found.length === mostFiltered,
    };
  },

  /** Rows that are broken are left out. */
  async _convertRows(rows: MessageRow[], category: MessageCategory | null = null): Promise<ChatMessage[]> {
    const messages: ChatMessage[] = [];
    for (const some of chunkArray(rows, CONVERTED_AT_ONCE)) {
      if (messages.length > 0) await this._yieldToEventLoop();
      const reading = { category, looksForFiles: !isGallery(category) };
      const converted = await Promise.all(some.map((row) => sql2ChatMessage(withPicture(row), null, reading)));
      messages.push(...converted.filter((message) => message !== null));
    }
    return messages;
  },

  async _readRecords(
    { account, addresses }: Conversation,
    about: Pick<MessageRow, 'msg_id'>[],
  ): Promise<MessageMetadata[]> {
    // A cross join looks each message up, instead of reading all of the account.
    const result = await this.ExecuteQuery(
      `select msg_id, related_msg_id, content, from_uri, direction, timestamp, unix_timestamp
       from json_each(?1) as ids cross join messages on account = ?2 and related_msg_id = ids.value
       where content_type = '${METADATA}' and from_uri in (select value from json_each(?3)) and ${VISIBLE}`,
      [
        JSON.stringify(about.map(({ msg_id }) => msg_id)),
        account,
        JSON.stringify([account, ...addresses].map(canonicalPeerUri)),
      ],
    );
    return storedRecords(rowsOf(result), account);
  },
});

/** It draws only what is in view, and tells which files are missing. */
export const isGallery = (category: string | null | undefined): boolean => category === 'image' || category === 'video';

/** Older clients send a picture as the message itself. */
const withPicture = (row: MessageRow): MessageRow =>
  row.content_type.startsWith('image/') ? { ...row, image: `data:${row.content_type};base64,${row.content}` } : row;

/** Of this conversation alone: who answers names the message, and could name any. */
async function readQuoted(
  root: Nuvra,
  { account, addresses }: Conversation,
  rows: MessageRow[],
  records: MessageMetadata[],
): Promise<ChatMessage[]> {
  const read = new Set(rows.map(({ msg_id }) => msg_id));
  const answered = records.filter(({ action }) => action === 'reply').map(({ value }) => String(value));
  const ids = [...new Set(answered)].filter((id) => !read.has(id));
  if (ids.length === 0) return [];
  const result = await root.ExecuteQuery(
    `select ${BUBBLE_COLUMNS} from messages
     where account = ?1 and msg_id in (select value from json_each(?2)) and ${BUBBLES} and ${VISIBLE}
       and (from_uri in (select value from json_each(?3)) or to_uri in (select value from json_each(?3)))`,
    [account, JSON.stringify(ids), JSON.stringify(addresses.map(canonicalPeerUri))],
  );
  return root._convertRows(rowsOf(result) as unknown as MessageRow[]);
}

/** Whether the user has never written to the other side. */
export async function belongsToStranger(root: Nuvra, { account, addresses }: Conversation): Promise<boolean> {
  const { rows } = await root.ExecuteQuery(
    `select 1 from messages where account = ? and from_uri = ? and to_uri in (select value from json_each(?))
       and system is not 1 and content_type in ('text/plain', 'text/html', '${FILE}') limit 1`,
    [account, canonicalPeerUri(account), JSON.stringify(addresses.map(canonicalPeerUri))],
  );
  return rows.length === 0;
}
