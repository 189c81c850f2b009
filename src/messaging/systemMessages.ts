import { operations } from '../core/operations';
import { isPhoneNumber, normalizeAnonymousUri } from '../foundation/addresses';
import { userPart } from '../foundation/addressParts';
import type { ChatMessage } from '../foundation/chatMessage';
import { cleanHtml, containsUrl } from '../foundation/html';
import { phone } from '../platform/phone';
import { dateOrNow, rowTimes } from './messageRows';

type Direction = ChatMessage['direction'];

interface Note {
  /** A note of the app, and no message that somebody wrote. */
  system?: boolean;
  metadata?: Record<string, unknown> | null;
  callId?: string | null;
  relatedMsgId?: string | null;
}

/** Notes that the app itself writes into a conversation. */
export const systemMessages = operations({
  /** The note comes back whenever the conversation is loaded. Of two with one `id` only the first is kept. */
  async saveSystemMessage(
    address: string,
    text: string,
    direction: Direction,
    note: Note & { date?: Date | number | string | null; id?: string } = {},
  ): Promise<void> {
    const { system = true, metadata = null, callId = null, date = null, relatedMsgId = null } = note;
    const account = this.state.accountId;
    if (!account) return;
    const id = note.id ?? phone.crypto.uuid();
    const peer = normalizeAnonymousUri(address);
    const at = dateOrNow(date);
    const outcome = await this._insertMessageRow({
      account,
      msg_id: id,
      ...rowTimes(at),
      content: text,
      content_type: 'text/plain',
      metadata: metadata && JSON.stringify(metadata),
      from_uri: direction === 'incoming' ? peer : account,
      to_uri: direction === 'outgoing' ? peer : account,
      pending: 0,
      system: Number(system),
      direction,
      category: 'text',
      has_link: containsUrl(text) ? 1 : 0,
      call_id: callId,
      related_msg_id: relatedMsgId,
    });
    if (outcome !== 'stored') return;
    await this.renderSystemMessage(peer, text, direction, { ...note, createdAt: at, id });
  },

  /** The note is gone when the conversation is loaded next. */
  async renderSystemMessage(
    address: string,
    text: string,
    direction: Direction = 'outgoing',
    note: Note & { createdAt?: Date; id?: string } = {},
  ): Promise<void> {
    const { system = true, metadata = null, callId = null, relatedMsgId = null, createdAt = new Date() } = note;
    const key = isPhoneNumber(address) ? userPart(address) : address;
    if (!this._isOpenChat(key)) return;
    const shownAs = note.id ?? phone.crypto.uuid();
    this._appendContactMessage(key, {
      _id: shownAs,
      key: shownAs,
      text: cleanHtml(text),
      createdAt,
      direction,
      sent: true,
      system,
      pending: false,
      failed: false,
      metadata: metadata ?? {},
      contentType: 'text/plain',
      callId,
      related_msg_id: relatedMsgId,
      user: direction === 'incoming' ? { _id: key, name: key } : {},
    });
  },
});
