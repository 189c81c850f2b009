import type { Contact } from '../../contacts/contact';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import type { ChatMessage } from '../../foundation/chatMessage';
import { chunkArray } from '../../foundation/chunkArray';
import { rowsOf } from '../../foundation/database';
import { timestampedLog } from '../../foundation/log';
import { isSealed } from '../../foundation/messageBody';
import type { MessageRow } from '../../foundation/messageConverters';
import { TEXTS } from '../contactPreviews';
import { safeBody } from '../incomingMessages';
import { parseChunkMarker } from '../textChunks';
import { BUBBLE_COLUMNS } from './conversationPage';
import { newestBetween } from './conversationQuery';

/** Whose messages they are, and what opens them. */
export interface Reader {
  account: string;
  privateKey: string;
}

/** Keeps every core busy, and a message that arrives meanwhile doesn't wait long. */
export const DECRYPTED_AT_ONCE = 16;
const SEALED = 1;
export const OPENED = 2;
export const FAILED = 3;

const SEALED_TEXTS = { ...TEXTS, text: `${TEXTS.text} and encrypted = ${SEALED}` };
export const IS_SEALED = `account = ? and msg_id = ? and encrypted = ${SEALED}`;
const KEEP_OPENED = `update messages
  set content_encrypted = content, content = ?, has_link = ?, encrypted = ${OPENED} where ${IS_SEALED}`;
const NEWEST_SEALED = `select * from messages
  where account = ? and encrypted = ${SEALED} and msg_id in (select value from json_each(?))`;
export const KEEP_FAILED = `update messages set encrypted = ${FAILED} where ${IS_SEALED}`;

/** What came before the account had its key on this phone is opened when its chat is; the newest of each chat at once. */
export const storedTexts = operations({
  /** For the list of contacts, which shows them. */
  async _openNewestTexts(): Promise<void> {
    const { accountId: account, allContacts, keys } = this.state;
    if (!keys?.private) return;
    const reader = { account, privateKey: keys.private };
    const addresses = new Map(allContacts.map(({ lastMessageId, uri }) => [lastMessageId, uri]));
    try {
      const result = await this.ExecuteQuery(NEWEST_SEALED, [account, JSON.stringify([...addresses.keys()])]);
      const sealed = (rowsOf(result) as unknown as MessageRow[]).filter(isSealed);
      for (const some of chunkArray(sealed, DECRYPTED_AT_ONCE))
        await Promise.all(some.map((row) => this._openTexts(addresses.get(row.msg_id)!, [row], reader)));
      const silent = allContacts.filter(({ lastMessage, lastMessageId }) => lastMessageId && !lastMessage);
      for (const contact of silent) await openTextBeforeFiles(this, contact, reader);
    } catch (error) {
      timestampedLog('[message] the newest texts stay closed:', (error as Error).message);
    }
  },

  async _openShownTexts(address: string, sealed: MessageRow[]): Promise<void> {
    const { accountId: account, decryptingMessages } = this.state;
    const underway = new Set(decryptingMessages[address]);
    const rows = sealed.filter(({ msg_id }) => !underway.has(msg_id));
    const keys = rows.length > 0 ? await this._keysOnceKnown() : null;
    if (keys?.private) await this._openTexts(address, rows, { account, privateKey: keys.private });
    if (!this.mustPlayIncomingSoundAfterSync) return;
    this.mustPlayIncomingSoundAfterSync = false;
    this.playMessageSound('incoming');
  },

  /** In their order: the newest are before the user's eyes. */
  async _openTexts(address: string, rows: MessageRow[], { account, privateKey }: Reader): Promise<void> {
    const ids = new Set(rows.map(({ msg_id }) => msg_id));
    markDecrypting(this, account, address, (underway) => [...underway, ...ids]);
    try {
      const pieces: MessageRow[] = [];
      for (const some of chunkArray(rows, DECRYPTED_AT_ONCE)) {
        const opened = await Promise.all(some.map((row) => this.decryptMessage(row, privateKey, account)));
        await keepOpened(this, address, account, opened);
        pieces.push(...opened.filter(({ content }) => parseChunkMarker(content)));
      }
      await this._joinStoredPieces(address, account, pieces);
    } catch (error) {
      timestampedLog('[message] texts of', address, 'were not opened:', (error as Error).message);
    } finally {
      markDecrypting(this, account, address, (underway) => underway.filter((id) => !ids.has(id)));
    }
    // Until now nobody could have read them.
    if (this._isSignedIn(account) && this._isOpenChat(address)) void this.confirmRead(address, 'decryptMessage');
  },

  /** The row with its readable text. One that can't be opened now may be later, unless it is for another key. */
  async decryptMessage(row: MessageRow, privateKey: string, account: string): Promise<MessageRow> {
    try {
      const text = await this._openText(row.content ?? '', account, privateKey);
      // HTML in pieces is cleaned once it is whole.
      const content = parseChunkMarker(text) ? text : safeBody(row.content_type, text);
      return { ...row, content, encrypted: OPENED };
    } catch (error) {
      const { code, message } = error as Error & { code?: string };
      timestampedLog('[message]', row.msg_id, 'stays closed:', message);
      return code === 'wrong-key' || code === 'too-large' ? { ...row, encrypted: FAILED } : row;
    }
  },

  /** The list of contacts shows the text too, if it is the last one: known by one of these ids. */
  _renewPreview(address: string, message: ChatMessage, ids: readonly string[]): void {
    const contact = this.lookupContact(address);
    if (!contact?.lastMessageId || !ids.includes(contact.lastMessageId)) return;
    const lastMessage = this.buildLastMessage(message);
    if (!lastMessage) return;
    Object.assign(contact, { lastMessage, lastMessageId: message._id });
    void this.saveNuvraContact(contact.uri, contact, 'decryptMessage');
  },
});

/** The list shows it for a chat that ends with a file or a call. */
async function openTextBeforeFiles(root: Nuvra, { id, uri, uris }: Contact, reader: Reader): Promise<void> {
  const conversation = { account: reader.account, addresses: root.getAllContactUris({ uri, uris }) };
  const { text, values } = newestBetween(conversation, BUBBLE_COLUMNS, SEALED_TEXTS, 1);
  const sealed = (rowsOf(await root.ExecuteQuery(text, values)) as unknown as MessageRow[]).filter(isSealed);
  if (sealed.length === 0 || !root._isSignedIn(reader.account)) return;
  await root._openTexts(uri, sealed, reader);
  const contact = root.lookupContact(id);
  const preview = contact && (await root._lastTextMessageFor(contact));
  if (!preview?.lastMessage || contact?.lastMessage || !root._isSignedIn(reader.account)) return;
  contact!.lastMessage = preview.lastMessage;
  await root.saveNuvraContact(uri, contact, 'decryptMessage');
}

/** Whoever has signed in meanwhile has chats of their own. */
function markDecrypting(root: Nuvra, account: string, address: string, change: (underway: string[]) => string[]): void {
  root.setState(({ accountId, decryptingMessages }) =>
    accountId === account
      ? { decryptingMessages: { ...decryptingMessages, [address]: change(decryptingMessages[address] ?? []) } }
      : null,
  );
}

async function keepOpened(root: Nuvra, address: string, account: string, rows: MessageRow[]): Promise<void> {
  const changed = rows.filter(({ encrypted }) => encrypted !== SEALED);
  await Promise.all(
    changed.map(({ content = '', content_type, encrypted, msg_id }) =>
      encrypted === OPENED
        ? root.ExecuteQuery(KEEP_OPENED, [content, root._hasLinkInText(content_type, content), account, msg_id])
        : root.ExecuteQuery(KEEP_FAILED, [account, msg_id]),
    ),
  );
  for (const message of await root._convertRows(changed)) {
    root._patchContactMessage(message._id, root._overlayMessage(message, root.state.messagesMetadata));
    root._renewPreview(address, message, [message._id]);
  }
}
