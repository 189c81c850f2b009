import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { domainOf } from '../foundation/addressParts';
import { LOCATION } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { splitLocationEnvelope } from '../location/locationEnvelope';
import { isFinal, NoAnswer } from '../nuvrartc';
import type { ConnectionState, SendOptions } from '../nuvrartc/types';

/** Texts are small, and somebody waits for them. */
const SEND_AGAIN_AFTER_MS = 1000;
const SEND_AGAIN_AFTER_AT_MOST_MS = 60_000;

interface LeavingMessage {
  address: string;
  body: string;
  id: string;
  contentType: string;
  timestamp: Date;
  skipJournal?: boolean;
  skipDisposition?: boolean;
  metadata?: Record<string, unknown> | null;
}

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
    const domain = domainOf(accountId) || defaultDomain;
    return !text || text.includes('@') || !domain ? text : `${text}@${domain}`;
  },

  /** What can't go out now is not kept here: its row still waits. */
  _sendMessage({ address, body, contentType, ...message }: LeavingMessage): void {
    const { id, metadata, skipDisposition, skipJournal, timestamp } = message;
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
      if (!error) this._sendsRefused = 0;
      if (error && this.state.account === account) notSent(this, address, id, error, skipDisposition);
    });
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

/** `isPassing`: as a position on somebody's way, after which the next one says more. */
function notSent(root: Nuvra, address: string, id: string, error: Error, isPassing = false): void {
  timestampedLog(`[message] ${id} was not sent:`, error.message);
  if (error instanceof NoAnswer) {
    // The server may have it. The same id once more does no harm, but "failed" could make the user send it twice.
    if (root.canSend()) void root.sendPendingMessages();
    return;
  }
  const isNowhere = error.message.includes('DNS lookup error');
  // Only who names a code can mean "not now".
  const isNotNow = /^[45]\d\d/.test(error.message) && !isFinal(error) && !isNowhere;
  if (isNotNow && !isPassing) return sendAgainLater(root);
  void root.outgoingMessageStateChanged(id, 'failed');
  if (isNowhere) void root.renderSystemMessage(address, 'Domain not found', 'incoming');
}

/** All that waits goes together, in its order, and each time after a longer rest. */
function sendAgainLater(root: Nuvra): void {
  if (root._sendsAgain) return;
  root._sendsAgain = true;
  const delay = Math.min(SEND_AGAIN_AFTER_MS * 2 ** root._sendsRefused, SEND_AGAIN_AFTER_AT_MOST_MS);
  root._sendsRefused += 1;
  root._session.after(delay, () => {
    root._sendsAgain = false;
    void root.sendPendingMessages();
  });
}
