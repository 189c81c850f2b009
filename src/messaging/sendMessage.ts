import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { FILE, LOCATION, METADATA } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { BUBBLES, newestBetween, VISIBLE } from './conversation/conversationQuery';
import { afterNewest } from './incomingMessages';
import { rowDate } from './messageRows';

/** Nobody has edited a text that is younger. */
export const JUST_WRITTEN_MS = 2000;

/** Records that other devices hear and this one forgets. */
const unstoredActions = new Set<unknown>(['consumed', 'autoanswer']);

/** The one road of what the user sends: stored first, then sent, so that neither a crash nor a lost network loses it. */
export const sendingMessages = operations({
  /** True once the phone has the message: from then on it can't be lost. It may leave much later. */
  async sendMessage(address: string, message: ChatMessage, contentType = 'text/plain'): Promise<boolean> {
    try {
      return await this._storeAndSend(address, message, contentType);
    } catch (error) {
      this._reportInChat(address, (error as Error).message);
      return false;
    }
  },

  /** False when there is nothing to send, or no way; fails with what the user should read. */
  async _storeAndSend(address: string, message: ChatMessage, contentType: string): Promise<boolean> {
    Object.assign(message, { pending: true, sent: false, received: false, direction: 'outgoing', contentType });
    if (!message._id) return false;
    // An edited text keeps its place, and so does what is tried again.
    const isNew = contentType !== METADATA && Date.now() - message.createdAt.getTime() < JUST_WRITTEN_MS;
    const isOpen = this._isOpenChat(address);
    if (isNew && isOpen) message.createdAt = this._afterShownMessages({ peer: address, timestamp: message.createdAt });
    // Another account may be signed in since a file was picked.
    const picked = contentType === FILE ? (message.metadata as FileTransferMetadata) : null;
    if (!picked && !this.state.accountId) await whenAccountKnown(this);
    const author = picked?.sender.uri ?? this.state.accountId;
    if (isNew && !isOpen && contentType !== LOCATION)
      message.createdAt = afterNewest(await newestStored(this, address), message.createdAt);
    if (contentType === LOCATION) {
      await this.waitForContactsLoaded();
      await this._sendLocationSharing(address, message);
    } else if (picked) {
      const store = (): Promise<void> => storeOutgoing(this, address, message, author);
      if (!(await this._stageFile(address, message, store))) return false;
      const { nuvra: root } = this.app;
      if (!root._isSignedIn(author)) return true; // it leaves when its author is back
      void root.uploadFile(picked);
      showSentMessage(root, address, message);
    } else if (contentType === METADATA && unstoredActions.has(message.metadata['action'])) {
      this._sendMessage({
        address,
        body: message.text ?? '',
        id: message._id,
        contentType,
        timestamp: message.createdAt,
      });
    } else {
      await storeText(this, address, message, author);
    }
    return true;
  },

  /** In the open chat; it is gone when that is loaded next. */
  _reportInChat(address: string, text: string): void {
    void this.renderSystemMessage(address, text, 'outgoing');
  },
});

/** What is forwarded or shared goes to chats that are closed. */
async function newestStored(root: Nuvra, address: string): Promise<Date | undefined> {
  const conversation = { account: root.state.accountId, addresses: root._addressesOf(address) };
  const bubbles = { text: `${VISIBLE} and ${BUBBLES}`, values: [] };
  const { text, values } = newestBetween(conversation, 'unix_timestamp, timestamp, msg_id', bubbles, 1);
  const [newest] = rowsOf(await root.ExecuteQuery(text, values));
  return newest && rowDate(newest);
}

/** A notification opens its chat before the phone has read whose it is. Whoever writes meanwhile waits in one line. */
async function whenAccountKnown(root: Nuvra): Promise<void> {
  if (root.signOut) throw new Error('Nobody is signed in');
  root._accountKnown ??= root.waitForContactsLoaded().finally(() => {
    root._accountKnown = null;
  });
  await root._accountKnown;
  if (!root.state.accountId) throw new Error('Nobody is signed in');
}

async function storeText(writtenIn: Nuvra, address: string, message: ChatMessage, author: string): Promise<void> {
  const { _id, contentType, text } = message;
  if (writtenIn.canSend()) writtenIn._newTexts.set(_id, address);
  try {
    await storeOutgoing(writtenIn, address, message, author);
  } catch (error) {
    writtenIn._newTexts.delete(_id);
    throw error;
  }
  const { nuvra: root } = writtenIn.app; // its writer may have signed out, or also in again
  if (!root._isSignedIn(author)) return;
  if (contentType === METADATA) root.handleMessageMetadata(address, text ?? '');
  else showSentMessage(root, address, message);
  void root._sendWaitingTexts();
}

async function storeOutgoing(root: Nuvra, address: string, message: ChatMessage, author: string): Promise<void> {
  if (!(await root.saveOutgoingMessage(address, message, 0, message.contentType, author))) {
    throw new Error('The message could not be stored');
  }
}

function showSentMessage(root: Nuvra, address: string, message: ChatMessage): void {
  const preview = message.contentType.startsWith('text/') ? root.buildLastMessage(message) : null;
  root.setState(({ selectedContact }) => {
    if (selectedContact?.uri !== address) return null;
    const bumped = { timestamp: message.createdAt, direction: 'outgoing', lastCallDuration: undefined };
    return {
      isStrangersChat: false,
      selectedContact: { ...selectedContact, ...bumped, ...(preview && { lastMessage: preview }) },
    };
  });
  root._appendContactMessage(address, message);
}
