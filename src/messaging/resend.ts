import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { timestampedLog } from '../foundation/log';
import { fileViewUrl } from '../foundation/ownFiles';
import { phone } from '../platform/phone';
import { recordsOf } from './metadataRecords';

/** What the user has said about a message and holds for its next try. */
const keptNotes = new Set(['reply', 'label', 'rotation']);

/** The user's second try of what failed: a new message, and the old one goes once the new one is safe. */
export const resending = operations({
  async reSendMessage(message: ChatMessage, address: string): Promise<void> {
    try {
      if (message.encrypted === 3) throw new Error('Cannot resend: this device can not read the message');
      const again = message.metadata.filename ? await newTransfer(this, message) : newText(message);
      await sayAgain(this, message._id, again._id, address);
      if (!(await this._storeAndSend(address, again, again.contentType))) throw new Error('There is no way to send it');
    } catch (error) {
      const why = (error as Error).message;
      this._reportInChat(address, why.startsWith('Cannot resend') ? why : `Resend failed: ${why}`);
      return;
    }
    try {
      await this.deleteMessage(message._id, address);
    } catch (error) {
      timestampedLog(`[message] ${message._id} was sent again, but not removed:`, (error as Error).message);
    }
  },

  /** The first of the message's files that is still there. */
  async _resolveResendSource({ metadata, image }: ChatMessage): Promise<string | null> {
    for (const url of [metadata.local_url?.replace(/\.asc$/, ''), metadata.path, image]) {
      const path = url?.replace(/^file:\/\//, '');
      if (path && (await phone.files.exists(path).catch(() => false))) return path;
    }
    return null;
  },
});

function newText(message: ChatMessage): ChatMessage {
  const id = phone.crypto.uuid();
  return { ...message, _id: id, key: id, failed: false, contentType: message.contentType || 'text/plain' };
}

/** First: the other side must know what is answered before it gets the answer. */
async function sayAgain(root: Nuvra, past: string, id: string, address: string): Promise<void> {
  const { accountId, messagesMetadata } = root.state;
  for (const { action, author, value } of recordsOf(messagesMetadata, past))
    if (author === accountId && keptNotes.has(action)) await root._sendAboutFile(address, id, action, value);
}

async function newTransfer(root: Nuvra, message: ChatMessage): Promise<ChatMessage> {
  const path = await root._resolveResendSource(message);
  if (!path) throw new Error('Cannot resend: the file is no longer available on this device');
  const id = phone.crypto.uuid();
  const metadata = { ...message.metadata, transfer_id: id, path };
  if ('messageId' in metadata) metadata.messageId = id;
  for (const past of ['local_url', 'url', 'error', 'failed', 'isSpare'] as const) delete metadata[past];
  const image = message.image && fileViewUrl(path);
  return { ...message, _id: id, key: id, metadata, image, failed: false, createdAt: new Date() };
}
