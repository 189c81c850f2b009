import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isConferenceUri } from '../foundation/addresses';
import { parseChatMetadata } from '../foundation/chatMetadata';
import { FILE, LOCATION, METADATA } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { NOT_YET } from '../foundation/notYet';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';
import { followParts, partsToSend, type TextPart } from './longTexts';
import { rowDate } from './messageRows';
import { canonicalPeerUri } from './peerAddresses';
import { recipientKeys } from './sealing';

async function seal(part: TextPart, keys: string): Promise<void> {
  part.body = await phone.pgp.encrypt(part.body, keys);
}

/** A report that the app sends by itself doesn't bring its receiver to the top of the list. */
const isSilentReport = ({ metadata }: Row): boolean =>
  parseChatMetadata(metadata as string | null)?.silent_support === true;

/**
 * Every text leaves from its row, in the order in which the rows were stored; only those for somebody whose key is still
 * asked for stay behind. It is sent again under the same id until the server has said what became of it.
 */
export const waitingTexts = operations({
  /** One run at a time. A call meanwhile makes it look once more. */
  async _sendWaitingTexts(): Promise<void> {
    if (this.signOut) return;
    this._textsWait = true;
    if (this._sendingTexts) return;
    this._sendingTexts = true;
    const session = this._session;
    try {
      while (this._textsWait) {
        const canSend = await this._canSendSealed();
        if (!canSend || !session.lasts) return;
        this._textsWait = false;
        const held = new Set<string>();
        for (const row of await loadWaitingTexts(this)) {
          const address = addressIn(this, row);
          if (held.has(address)) continue;
          if ((await this._knownKeyOf(address)) === NOT_YET) {
            held.add(address); // it leaves with the answer
            continue;
          }
          if (await sendWaitingText(this, row)) continue;
          if (!session.lasts) return;
          this._textsWait = true; // nobody may overtake the one that has to wait
          break;
        }
      }
    } catch (error) {
      timestampedLog('[message] waiting texts could not be read:', (error as Error).message);
    } finally {
      if (session.lasts) this._sendingTexts = false;
    }
  },

  /** Before contacts and keys are known, something could leave in plain that must not. */
  async _canSendSealed(): Promise<boolean> {
    if (!this.canSend()) {
      this._holdBack('what is sealed');
      return false;
    }
    await this.waitForContactsLoaded();
    await this._waitUntil(() => this._isOwnKeyKnown() || !this.canSend());
    return this.canSend();
  },

  /** A new phone seals with the account's published key until it has the private one, whatever the server says later. */
  _ownPublicKey(): string {
    return this.state.keys?.public || this._publishedKey;
  },

  _isOwnKeyKnown(): boolean {
    const { keyEscrowChecked, keys } = this.state;
    return keys !== null && (this._ownPublicKey() !== '' || keys.private !== '' || keyEscrowChecked);
  },

  /** False when it can't leave yet. */
  async sendPendingMessage(
    address: string,
    text: string,
    id: string,
    contentType: string,
    timestamp: Date,
  ): Promise<boolean> {
    if (!id) return true;
    const { account } = this.state;
    const again = !this._newTexts.has(id);
    const peerKey = await this._knownKeyOf(address);
    if (peerKey === NOT_YET) return false;
    const sealFor = recipientKeys({ contentType, text, again, ownKey: this._ownPublicKey(), peerKey });
    const parts = partsToSend(id, text, contentType);
    try {
      // All of them first: the peer never gets half a text because the other half could not be sealed.
      if (sealFor) await Promise.all(parts.map((part) => seal(part, sealFor)));
    } catch (error) {
      this._reportInChat(address, (error as Error).message);
      await this.outgoingMessageStateChanged(id, 'failed');
      return true;
    }
    if (this.state.account !== account || !this.canSend()) return false;
    this._newTexts.delete(id);
    if (this._takenBack.has(id)) return true;
    this._textsUnderway.set(id, 'sent');
    followParts(this._chunkPartToVisible, id, parts);
    parts.forEach((part, index) => {
      this._sendMessage({ address, ...part, contentType, timestamp: new Date(timestamp.getTime() + index) });
    });
    if (sealFor) await this._changeMessageRow(id, { encrypted: 1 });
    const shown = this._shownMessage(id);
    if (shown) this._patchContactMessage(id, { ...shown, encrypted: sealFor ? 1 : 0 });
    return true;
  },

  /** An answer alone does not end it: what became of the text is still to be reported, or else it is sent again. */
  _textAnswered(id: string, taken: boolean): void {
    const text = this._chunkPartToVisible.get(id)?.id ?? id;
    if (!taken) this._textsUnderway.delete(text);
    else if (this._textsUnderway.has(text)) this._textsUnderway.set(text, 'answered');
  },
});

async function loadWaitingTexts(root: Nuvra): Promise<Row[]> {
  const { accountId, defaultConferenceDomain } = root.state;
  const result = await root.ExecuteQuery(
    `select msg_id, to_uri from messages
     where account = ? and from_uri = ? and pending = 1 and ifnull(deleted, 0) = 0 and msg_id <> '' and to_uri <> ''
       and content_type not in ('${FILE}', '${LOCATION}')
     order by rowid`,
    [accountId, canonicalPeerUri(accountId)],
  );
  return rowsOf(result).filter(
    ({ msg_id, to_uri }) =>
      !root._textsUnderway.has(String(msg_id)) &&
      (root._newTexts.has(String(msg_id)) || !isConferenceUri(to_uri, defaultConferenceDomain)),
  );
}

const addressIn = (root: Nuvra, { msg_id, to_uri }: Row): string =>
  root._newTexts.get(String(msg_id)) ?? String(to_uri);

/** Reads it only now: the user may have deleted it while others left. False when it can't leave yet. */
async function sendWaitingText(root: Nuvra, waiting: Row): Promise<boolean> {
  if (!root.canSend()) return false;
  const id = String(waiting['msg_id']);
  const [row] = rowsOf(
    await root.ExecuteQuery(
      `select content, content_type, metadata, timestamp, unix_timestamp from messages
       where account = ? and msg_id = ? and pending = 1 and ifnull(deleted, 0) = 0`,
      [root.state.accountId, id],
    ),
  );
  if (!row) return true;
  const address = addressIn(root, waiting);
  const { content, content_type } = row;
  const isSilent = content_type === METADATA || isSilentReport(row);
  if (!root._newTexts.has(id) && !isSilent) await listWaitingText(root, address, rowDate(row));
  return root.sendPendingMessage(address, String(content ?? ''), id, String(content_type), rowDate(row));
}

/** The app may have been closed before the list of contacts knew of it. */
async function listWaitingText(root: Nuvra, address: string, timestamp: Date): Promise<void> {
  const contact = root.lookupContact(address);
  // A stored contact knows only the second.
  if (!contact || contact.timestamp.getTime() >= timestamp.getTime() - 1000) return;
  Object.assign(contact, await root._lastTextMessageFor(contact), { timestamp, direction: 'outgoing' });
  await root.saveNuvraContact(contact.uri, contact, 'saveOutgoingChat');
}
