import { isConferenceCall } from '../calls/callKinds';
import { exchangedWith } from '../contacts/conversationRows';
import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { FILE } from '../foundation/contentTypes';
import { dateOrNow, rowTimes } from '../messaging/messageRows';
import { canonicalPeerUri } from '../messaging/peerAddresses';
import type { Outcome } from '../messaging/storeIncoming';

/** The chat of a room. It travels with the conference alone, so no row here ever waits to be sent. Others choose the ids. */
export const roomRows = operations({
  sendConferenceMessage(chatMessage: ChatMessage, stateChanged = (): void => undefined): void {
    const { currentCall } = this.state;
    if (!currentCall || !isConferenceCall(currentCall)) return;
    const room = currentCall.remoteIdentity.uri;
    const sent = currentCall.sendMessage(chatMessage.text ?? '', 'text/plain');
    // Under the id that the room knows it by, so that nobody takes it for another one.
    Object.assign(chatMessage, { _id: sent.id, key: sent.id, direction: 'outgoing', sent: true, pending: true });
    const stored = this.saveConferenceMessage(room, chatMessage);
    sent.on('stateChanged', (_before, state) => {
      Object.assign(chatMessage, { pending: false, received: state === 'delivered', failed: state === 'failed' });
      stateChanged();
      void stored.then(() => this.updateConferenceMessage(room, chatMessage));
    });
  },

  async saveConferenceMessage(room: string, chatMessage: ChatMessage): Promise<Outcome> {
    const { accountId } = this.state;
    const id = await this._idHere(chatMessage._id, room);
    if (id !== chatMessage._id) Object.assign(chatMessage, { _id: id, key: id });
    const { _id, createdAt, image, metadata, sent, system, text = null, user } = chatMessage;
    chatMessage.direction ??= chatMessage.received ? 'incoming' : 'outgoing';
    const isIncoming = chatMessage.direction === 'incoming';
    const contentType = chatMessage.contentType === FILE ? FILE : 'text/plain';
    const metadataText = metadataIn(chatMessage);
    const outcome = await this._insertMessageRow({
      account: accountId,
      system: system ? '1' : null,
      metadata: metadataText,
      image: image ?? null,
      sender: system ? null : (user?._id ?? null),
      local_url: metadata?.local_url ?? null,
      url: metadata?.url ?? null,
      msg_id: _id,
      ...rowTimes(dateOrNow(createdAt)),
      content: text,
      content_type: contentType,
      from_uri: isIncoming ? room : accountId,
      to_uri: isIncoming ? accountId : room,
      direction: chatMessage.direction,
      pending: 0,
      sent: bit(sent),
      // Until the room has it: the app may end before that, and then nobody has heard it.
      received: chatMessage.pending ? 0 : bit(chatMessage.received),
      category: this._classifyMessageCategory(contentType, metadataText, null, text),
      has_link: this._hasLinkInText(contentType, text),
    });
    if (outcome === 'stored') this._appendContactMessage(room, chatMessage);
    return outcome;
  },

  async updateConferenceMessage(room: string, chatMessage: ChatMessage): Promise<void> {
    const { _id, failed, image, metadata, pending, received, sent, text, video } = chatMessage;
    const said = exchangedWith(this.state.accountId, [canonicalPeerUri(room)]);
    try {
      await this.ExecuteQuery(
        `update messages set metadata = ?, content = ?, pending = 0, sent = ?, received = ? where msg_id = ? and ${said.text}`,
        [metadataIn(chatMessage), text ?? null, bit(sent), bit(received), _id, ...said.values],
      );
    } catch (error) {
      console.log('updateConferenceMessage SQL error:', (error as Error).message);
    }
    const shown = this._isOpenChat(room) ? this._shownMessage(_id) : null;
    if (shown)
      this._patchContactMessage(_id, { ...shown, failed, image, metadata, pending, received, sent, text, video });
  },

  async deleteConferenceMessage(room: string, { _id }: ChatMessage): Promise<void> {
    const said = exchangedWith(this.state.accountId, [canonicalPeerUri(room)]);
    try {
      await this.ExecuteQuery(`delete from messages where msg_id = ? and ${said.text}`, [_id, ...said.values]);
      if (this._isOpenChat(room)) this._removeContactMessage(_id);
    } catch (error) {
      console.log('deleteConferenceMessage SQL error:', (error as Error).message);
    }
  },
});

/** How far a file has come is true only now. */
const metadataIn = ({ metadata }: ChatMessage): string | null =>
  metadata && Object.keys(metadata).length > 0 ? JSON.stringify({ ...metadata, progress: undefined }) : null;

/** None for what is still open: an own message that nobody has received yet has not failed. */
const bit = (value: boolean | null | undefined): number | null => (typeof value === 'boolean' ? Number(value) : null);
