import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { timestampedLog } from '../foundation/log';
import { splitLocationEnvelope } from '../location/locationEnvelope';
import { NoAnswer } from '../nuvrartc';
import type { ConnectionState, SendOptions } from '../nuvrartc/types';

const LOCATION = 'application/nuvra-location-sharing';
const METADATA = 'application/nuvra-message-metadata';
const FILE = 'application/nuvra-file-transfer';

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
    if (!this.state.accountId) await this._whenAccountKnown();
    if (contentType === LOCATION) {
      await this.waitForContactsLoaded();
      await this._sendLocationSharing(address, message);
    } else if (contentType === FILE) {
      if (!(await this._stageFile(address, message))) return false;
      await this._storeOutgoing(address, message);
      this._showSentMessage(address, message);
    } else if (contentType === METADATA && unstoredActions.has(message.metadata['action'])) {
      this._sendMessage(address, message.text ?? '', message._id, contentType, message.createdAt);
    } else {
      await this._storeText(address, message);
    }
    return true;
  },

  /** A notification opens its chat before the phone has read whose it is. Whoever writes meanwhile waits in one line. */
  async _whenAccountKnown(): Promise<void> {
    this._accountKnown ??= this.waitForContactsLoaded().finally(() => {
      this._accountKnown = null;
    });
    await this._accountKnown;
    if (!this.state.accountId) throw new Error('Nobody is signed in');
  },

  async _storeText(address: string, message: ChatMessage): Promise<void> {
    const { _id, contentType, text } = message;
    if (this.canSend()) this._newTexts.set(_id, address);
    try {
      await this._storeOutgoing(address, message);
    } catch (error) {
      this._newTexts.delete(_id);
      throw error;
    }
    if (contentType === METADATA) this.handleMessageMetadata(address, text ?? '');
    else this._showSentMessage(address, message);
    void this._sendWaitingTexts();
  },

  async _storeOutgoing(address: string, message: ChatMessage): Promise<void> {
    if (!(await this.saveOutgoingMessage(address, message, 0, message.contentType))) {
      throw new Error('The message could not be stored');
    }
  },

  /** In the open chat; it is gone when that is loaded next. */
  _reportInChat(address: string, text: string): void {
    void this.renderSystemMessage(address, text, 'outgoing');
  },

  _showSentMessage(address: string, message: ChatMessage): void {
    const preview = message.contentType.startsWith('text/') ? this.buildLastMessage(message) : null;
    this.setState(({ selectedContact }) => {
      if (selectedContact?.uri !== address) return null;
      const bumped = { timestamp: message.createdAt, direction: 'outgoing', lastCallDuration: undefined };
      return { selectedContact: { ...selectedContact, ...bumped, ...(preview && { lastMessage: preview }) } };
    });
    this._appendContactMessage(address, message);
  },
});

/** Gives single messages to the server. */
export const handingOver = operations({
  canSend(): boolean {
    const { account, connection } = this.state;
    return !!account && connection?.state === 'ready' && !this.signOut;
  },

  /** With a domain: a stored telephone number has none. */
  _wireUri(address: string): string {
    const text = address.trim();
    const { defaultDomain, accountId } = this.state;
    const domain = defaultDomain || accountId.split('@')[1];
    return !text || text.includes('@') || !domain ? text : `${text}@${domain}`;
  },

  /** What can't go out now is not kept here: its row still waits. */
  _sendMessage(
    address: string,
    body: string,
    id: string,
    contentType: string,
    timestamp: Date,
    skipJournal = false,
    skipDisposition = false,
    metadata: Record<string, unknown> | null = null,
  ): void {
    const { account } = this.state;
    if (!account || !this.canSend()) return this._holdBack(id);
    const envelope = contentType === LOCATION ? splitLocationEnvelope(body) : null;
    const options: SendOptions = { id, timestamp };
    if (skipJournal) options.skipJournal = true;
    if (skipDisposition) options.skipDisposition = true;
    const record = metadata ?? envelope?.metadata;
    if (record) options.metadata = record;
    account.sendMessage(this._wireUri(address), envelope?.content ?? body, contentType, options, (error) => {
      this._textAnswered(id, !error);
      if (error && this.state.account === account) this._notSent(address, id, error);
    });
  },

  _notSent(address: string, id: string, error: Error): void {
    timestampedLog(`[message] ${id} was not sent:`, error.message);
    if (error instanceof NoAnswer) {
      // The server may have it. The same id once more does no harm, but "failed" could make the user send it twice.
      if (this.canSend()) void this.sendPendingMessages();
      return;
    }
    void this.outgoingMessageStateChanged(id, 'failed');
    if (error.message.includes('DNS lookup error')) {
      void this.renderSystemMessage(address, 'Domain not found', 'incoming');
    }
  },

  _holdBack(what: string): void {
    const { connection } = this.state;
    timestampedLog(`[message] ${what} must wait: the connection is ${connection?.state ?? 'missing'}`);
    if (connection?.state === 'connecting') this._flushPendingWhenReady(connection.state);
  },

  /** What was refused while the connection is being made goes out once it is. */
  _flushPendingWhenReady(state: ConnectionState): void {
    const { connection } = this.state;
    if (!connection || this._pendingReadyFlushArmed) return;
    timestampedLog(`[message] waiting for the connection, which is ${state}`);
    const changed = (_old: ConnectionState | null, now: ConnectionState): void => {
      if (now === 'connecting') return;
      connection.off('stateChanged', changed);
      this._pendingReadyFlushArmed = false;
      if (now === 'ready') void this.sendPendingMessages();
    };
    this._pendingReadyFlushArmed = true;
    connection.on('stateChanged', changed);
  },
});
