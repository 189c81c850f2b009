import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { Belongings } from '../foundation/belongings';
import { FILE, isControlType, LOCATION, PRIVATE_KEY } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { nuvra2ChatMessage } from '../foundation/messageConverters';
import type { Message } from '../nuvrartc/types';
import { POSTED_BY_APP } from '../push/localNotificationData';
import { afterNewest, type IncomingMessage, readIncoming } from './incomingMessages';
import { readableTypes, receivedTypes } from './messageHandlers';
import { type Opened, WRONG_KEY } from './openBodies';
import { JUST_WRITTEN_MS } from './sendMessage';

/** The road of everything that arrives over the connection, and in calls. */
export const receivingMessages = operations({
  async incomingMessageFromWebSocket(message: Message): Promise<void> {
    if (isControlType(message.contentType)) return this._handleAccountStorageMessage(message, 'live');
    if (this._takeCallSignal(message)) return;
    // Sealed bodies are opened side by side, and handled in the order in which they came.
    const opening = this._openBody(message);
    await this._inTurn(message.sender.uri, async (session) => {
      if (this.isBlockedUri(message.sender.uri) || message.content.startsWith('?OTR')) return;
      const handle = receivedTypes.get(message.contentType);
      if (handle) await handle(this, message, message.content);
      else if (message.contentType === PRIVATE_KEY && this._isOwnAddress(message.sender.uri))
        this.handleRemotePrivateKey(message.content);
      else {
        const opened = await opening;
        if (session.lasts) await receive(this, message, opened);
      }
    });
  },

  /** One conversation's messages are handled one after the other, once everybody in them is known. */
  async _inTurn(peer: string, handle: (session: Belongings) => Promise<unknown>): Promise<void> {
    const session = this._session;
    try {
      await this._conversationTurns.take(peer.toLowerCase(), async () => {
        await this._oncePeopleKnown();
        if (session.lasts) await handle(session);
      });
    } catch (error) {
      timestampedLog('[message] from or to', peer, 'was not handled:', error);
    }
  },

  _isOwnAddress(address: string): boolean {
    return isSameAddress(address, this.state.accountId);
  },

  async dispatchIncomingMessage(message: Message, body: string | null = null): Promise<void> {
    await this._joined(message, body, this.handleIncomingMessage);
  },

  async handleIncomingMessage(message: Message, body: string | null = null): Promise<void> {
    const handle = readableTypes.get(message.contentType);
    if (handle) return void (await handle(this, message, body ?? message.content));
    if (message.contentType === LOCATION) return this.saveIncomingLocation(message);
    // A recording that another device has made belongs to the other side of the call.
    if (message.contentType === FILE && this._isOwnAddress(message.sender.uri))
      this._rerouteCallRecording(message, body);
    const id = await this._idHere(message.id, message.sender.uri);
    const incoming = readIncoming({ ...message, id }, body, this.state.accountId);
    if (!incoming) return timestampedLog('[message]', message.id, 'is not one to keep:', message.contentType);
    const formerPlace = formerPlaceOf(this, incoming);
    if (formerPlace !== undefined) incoming.timestamp = new Date(formerPlace);
    // Of what is said about a message the latest counts: its time must stay.
    else if (!incoming.record) placeBelowShown(this, incoming);
    const outcome = await this.saveIncomingMessage(incoming);
    if (formerPlace !== undefined) await this._forgetInContacts([incoming.peer], new Set()); // it may not be the last text
    if (incoming.encrypted === 2) askForKeyOf(this, incoming.peer);
    if (outcome === 'refused') return;
    if (incoming.record) this.handleMessageMetadata(incoming.peer, incoming.content, incoming.peer);
    else if (outcome !== 'known' && incoming.isShown) announce(this, incoming);
  },

  /**
   * A sender whose clock is late must not write between what the user has read already. Nor do the user's own answers
   * stand above a question from a clock that is ahead.
   */
  _afterShownMessages({ peer, timestamp }: Pick<IncomingMessage, 'peer' | 'timestamp'>): Date {
    return afterNewest(this._messagesFor(peer)[0]?.createdAt, timestamp);
  },
});

async function receive(root: Nuvra, message: Message, opened: Opened): Promise<void> {
  if (!opened.why) return root.dispatchIncomingMessage(message, opened.text);
  void root.sendDispositionNotification(message, 'error', true);
  await root.saveSystemMessage(message.sender.uri, opened.why, 'incoming');
  if (opened.why === WRONG_KEY) root._tellNewKey(message.sender.uri);
}

/** An edited text is a new message at the old one's time. The old one may have gone already, or go in a moment. */
function formerPlaceOf(root: Nuvra, { peer, record, timestamp }: IncomingMessage): number | undefined {
  const written = timestamp.getTime();
  if (record || Date.now() - written < JUST_WRITTEN_MS) return undefined; // some write several texts in one millisecond
  const isPlace = (time: number): boolean =>
    root._freedPlaces.has(time) ||
    root
      ._messagesFor(peer)
      .some(({ createdAt, direction }) => direction === 'incoming' && createdAt.getTime() === time);
  return [written, root._movedTexts.get(written) ?? written].find(isPlace);
}

function placeBelowShown(root: Nuvra, incoming: IncomingMessage): void {
  const written = incoming.timestamp;
  incoming.timestamp = root._afterShownMessages(incoming);
  if (incoming.timestamp !== written) root._movedTexts.set(written.getTime(), incoming.timestamp.getTime());
}

/** Who seals has a key: the answer should leave sealed too. */
function askForKeyOf(root: Nuvra, peer: string): void {
  const contact = root.lookupContact(peer);
  if (!contact || contact.publicKey || root._isOwnAddress(peer)) return;
  root._forgetLookup(contact.uri); // the server may have had none a moment ago
  root.lookupPublicKey(contact);
}

/** Anybody else could post notifications in their own words. */
function meets(root: Nuvra, peer: string): boolean {
  return root.state.shareRows.some(({ type, uri }) => type === 'meet' && isSameAddress(uri, peer));
}

function announce(root: Nuvra, message: IncomingMessage): void {
  const { content, contentType, id, peer } = message;
  if (contentType === 'text/plain' && meets(root, peer) && /arrived at the meeting point\s*$/i.test(content)) {
    const data = { from_uri: peer, event: 'meeting_arrived', message_id: id, origin: POSTED_BY_APP };
    root.sendLocalNotification('Meeting point reached', content, data);
  }
  root.notifyIncomingMessage(message);
  const bubble = { ...nuvra2ChatMessage(message), encrypted: message.encrypted };
  // A push may have shown it already.
  if (!root._appendContactMessage(peer, bubble)) root._patchContactMessage(id, bubble);
  if (contentType === FILE)
    root._addStoredRecords(peer, id).catch((error: Error) => timestampedLog('[message] no caption:', error.message));
}
