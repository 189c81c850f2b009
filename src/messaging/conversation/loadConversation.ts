import type { Contact } from '../../contacts/contact';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import type { AppState } from '../../core/state';
import type { ChatMessage } from '../../foundation/chatMessage';
import { isMessageAllowed } from '../../foundation/contentTypes';
import { timestampedLog } from '../../foundation/log';
import { metadataOf, saidSince } from './conversationMetadata';
import { type ConversationPage, isGallery } from './conversationPage';
import { type ConversationFilter, isFiltered } from './conversationQuery';
import { newestFirst, withMetadata } from './messageRules';

export interface LoadOptions extends ConversationFilter {
  /** Who asks. */
  origin?: string;
  /** What has come into the chat since then stays in it. */
  since?: Shown;
  /** How many of the newest pages; else as many as the user has opened in the chat. */
  pages?: number;
}

/** What the open chat shows. */
export type Shown = Pick<AppState, 'contactMessages' | 'messagesMetadata'>;

/** More than a screen shows: the others follow. */
const FIRST_IN_GALLERY = 50;

/** Gives the list time to draw its "loading" row. */
const BEFORE_LOADING_EARLIER_MS = 10;

/** The app reads a chat again because something has changed in it: what the user looks for there stays. */
const refreshes = new Set([
  'track-ended',
  'meet-local-stop',
  'meet-frozen',
  'bulk-delete',
  'conversation-remove',
  'restore-messages',
  'journal',
  'new-key',
  'opened-notes',
]);

export const loadingConversation = operations({
  /** Shows the conversation when its chat is open, and answers its messages, newest first. */
  async getMessages(contact: Contact | string, { pages, since, ...options }: LoadOptions = {}): Promise<ChatMessage[]> {
    const before = since ?? this.state;
    await this.waitForContactsLoaded();
    const known = typeof contact === 'string' ? this.lookupContact(contact) : contact;
    const address = known?.uri ?? (contact as string);
    const filter = beginLoad(this, address, options);
    try {
      return await loadChat(this, address, known, filter, before, pages ?? this.state.messageZoomFactor);
    } catch (error) {
      timestampedLog('[message] the conversation with', address, 'was not loaded:', (error as Error).message);
      return [];
    } finally {
      if (isLatestLoad(this, address, filter)) {
        this._loadedChat = address;
        this._chatIsOpen();
      }
    }
  },

  async loadEarlierMessages(filter: { category?: string | null; pinned?: boolean } = {}): Promise<void> {
    const { selectedContact, totalMessageExceeded } = this.state;
    if (!selectedContact || totalMessageExceeded) return;
    this.setState(({ messageZoomFactor }) => ({ messageZoomFactor: messageZoomFactor + 1 }));
    await this._sleep(BEFORE_LOADING_EARLIER_MS);
    if (!this.state.selectedContact) return;
    const { category, pinned } = filter;
    await this.getMessages(this.state.selectedContact, { category, pinned, origin: 'loadEarlier' });
  },

  /** The spinner of a chat that was opened from outside goes. */
  _chatIsOpen(): void {
    const { chatOpenLoading, chatOpenUri } = this.state;
    if (chatOpenLoading || chatOpenUri) this.setState({ chatOpenLoading: false, chatOpenUri: null });
  },

  /** All under which the other side's messages may be stored. */
  _addressesOf(contact: Contact | string): string[] {
    if (typeof contact !== 'string') return this.getAllContactUris(contact);
    return this.getAllContactUris(this.lookupContact(contact) ?? { uri: contact, uris: [] });
  },

  /** What has come since `before` stays: it was shown already. */
  _showPage(address: string, filter: ConversationFilter, page: ConversationPage, before: Shown): void {
    const isWhole = !isFiltered(filter);
    const read = new Set(page.messages.map(({ _id }) => _id));
    const pushed = isWhole ? pushedMessage(this, this.state.selectedContact, read) : null;
    const messages = [...page.messages, ...(pushed ? [pushed] : [])].filter(
      ({ _id }) => !this._removedWhileReading.has(_id),
    );
    const contentTypes: Record<string, boolean> = messages.some((one) => one.metadata.paused) ? { paused: true } : {};
    this.setState(({ accountId, contactMessages, messagesMetadata, totalMessageExceeded }) => {
      const records = [...page.records, ...saidSince(before.messagesMetadata, messagesMetadata)];
      const metadata = metadataOf(records, messages, accountId);
      const known = new Set([...read, ...[...messages, ...before.contactMessages].map(({ _id }) => _id)]);
      const arrived = isWhole ? contactMessages.filter(({ _id }) => !known.has(_id)) : [];
      return {
        contactMessages: this._buildContactMessages([...messages, ...arrived], metadata),
        messagesMetadata: metadata,
        totalMessageExceeded: isWhole ? !page.hasOlder : totalMessageExceeded,
        filteredMessageIds: isWhole ? [] : [...read],
        contentTypes,
        isStrangersChat: page.isStrangers,
        isFilterCut: !isWhole && page.hasOlder,
        quotedMessages: page.quoted,
      };
    });
    const contact = this.contactIndex.get(address);
    if (contact) contact.messagesMetadata = this.state.messagesMetadata;
  },
});

/** The filter stands for this reading of the conversation: of several the latest counts. */
function beginLoad(root: Nuvra, address: string, { origin = '', ...asked }: LoadOptions): ConversationFilter {
  const filter = { ...(refreshes.has(origin) ? root._conversationLoads.get(address) : asked) };
  root._conversationLoads.set(address, filter);
  root._removedWhileReading.clear();
  return filter;
}

function isLatestLoad(root: Nuvra, address: string, filter: ConversationFilter): boolean {
  return root._conversationLoads.get(address) === filter;
}

async function loadChat(
  root: Nuvra,
  address: string,
  contact: Contact | null,
  filter: ConversationFilter,
  before: Shown,
  pages: number,
): Promise<ChatMessage[]> {
  const { accountId, messageLimit } = root.state;
  const session = root._session;
  if (!accountId || !address) return [];
  const conversation = { account: accountId, addresses: root._addressesOf(contact ?? address) };
  if (filter.category === 'links') await root._findLinks(conversation);
  if (isGallery(filter.category)) {
    const newest = await root._readPage(conversation, filter, 0, FIRST_IN_GALLERY);
    if (newest.hasOlder && session.lasts && root._isOpenChat(address) && isLatestLoad(root, address, filter))
      root._showPage(address, filter, newest, before);
  }
  const page = await root._readPage(conversation, filter, messageLimit * pages);
  if (session.lasts && root._isOpenChat(address) && isLatestLoad(root, address, filter)) {
    root._showPage(address, filter, page, before);
    void root._openShownTexts(address, page.sealed);
    void root._openSealedNotes();
    void root._loadTracks(page.messages);
  }
  const metadata = metadataOf(page.records, page.messages, accountId);
  return page.messages.map((message) => withMetadata(message, metadata)).sort(newestFirst);
}

/** What a push has shown already, until the message itself is here. */
function pushedMessage(root: Nuvra, contact: Contact | null, shown: ReadonlySet<string>): ChatMessage | null {
  const { incomingMessage } = root.state;
  const sender = contact && root.getAllContactUris(contact).find((address) => Object.hasOwn(incomingMessage, address));
  const message = sender ? incomingMessage[sender] : null;
  const isNew = message && !shown.has(message._id) && !message.metadata.filename;
  return isNew && isMessageAllowed(message.contentType, message.text ?? '') ? message : null;
}
