import { operations } from '../core/operations';
import { LOCATION } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { isPgpEncryptedBody } from '../foundation/messageBody';
import type { AccountKeys } from '../keys/state';
import type { JournalEntry, Message } from '../nuvrartc/types';
import { pieceIn } from './incomingChunks';

const NO_KEY = 'Cannot decrypt message, no private key';
export const WRONG_KEY = 'Received message encrypted with wrong key';
/** The readable text of a sealed body, null for one that travelled in the open, or why it stays closed. */
export type Opened = { text: string | null; why?: undefined } | { why: typeof NO_KEY | typeof WRONG_KEY };

/** What a push brings has no more than this. */
type Sealed = Pick<Message, 'content' | 'contentType' | 'sender'>;
type Handle = (message: Message, body: string | null) => Promise<void>;

const KEYS_WITHIN_MS = 30_000;
const TELL_AGAIN_AFTER_MS = 60 * 60 * 1000;

/** Coordinates stay sealed until they are stored. */
export const isToOpen = ({ content, contentType }: Sealed | JournalEntry): boolean =>
  contentType !== LOCATION && isPgpEncryptedBody(content);

/** Makes one readable text of what travelled sealed, or in pieces. */
export const openingBodies = operations({
  async _openBody(message: Sealed): Promise<Opened> {
    if (!isToOpen(message)) return { text: null };
    const keys = await this._keysOnceKnown();
    if (!keys?.private) return { why: NO_KEY };
    try {
      const tellNewKey = (): void => this._tellNewKey(message.sender.uri);
      return { text: await this._openText(message.content, this.state.accountId, keys.private, tellNewKey) };
    } catch (error) {
      timestampedLog('[message] a body stays closed:', (error as Error).message);
      return { why: WRONG_KEY };
    }
  },

  /** What they write next is sealed for the key that is here. Once an hour is enough, however much comes meanwhile. */
  _tellNewKey(sender: string): void {
    const now = Date.now();
    for (const [address, at] of this._toldNewKey) if (now - at > TELL_AGAIN_AFTER_MS) this._toldNewKey.delete(address);
    const address = sender.toLowerCase();
    if (this._toldNewKey.has(address) || this._isOwnAddress(sender)) return;
    this._toldNewKey.set(address, now);
    void this.sendPublicKeyToUri(sender);
  },

  /** At the start, and longer on a new phone, nobody knows yet whether there is a key to open it with. */
  async _keysOnceKnown(withinMs = KEYS_WITHIN_MS): Promise<AccountKeys | null> {
    await this._waitUntil(() => {
      const { keyEscrowChecked, keys } = this.state;
      return !!keys && (!!keys.private || keyEscrowChecked);
    }, withinMs);
    return this.state.keys;
  },

  /** Long texts come in pieces: the last one brings the whole text on its way. */
  async _joined(message: Message, body: string | null, handle: Handle): Promise<void> {
    const piece = pieceIn(message, body);
    if (!piece) return handle(message, body);
    let handled = Promise.resolve();
    this._bufferChunk(message, piece, (whole, text) => {
      handled = handle(whole, text).catch((error) => timestampedLog('[message]', whole.id, 'was not handled:', error));
    });
    return handled;
  },
});
