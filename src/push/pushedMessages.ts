import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { normalizeAnonymousUri } from '../foundation/addresses';
import { isControlType, LOCATION, REQUEST, ZRTP_NEGOTIATION } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { nuvra2ChatMessage } from '../foundation/messageConverters';
import { readIncoming } from '../messaging/incomingMessages';
import { idThere } from '../messaging/takenIds';
import { parseChunkMarker } from '../messaging/textChunks';
import type { JournalEntry } from '../nuvrartc/types';
import type { PushedMessage } from './pushPayload';

const DOWNLOAD_AFTER_MS = 10;

/** Messages that a push brings before the connection does: each shows at once, until the real one is here. */
export const pushedMessages = operations({
  incomingMessageFromPush(
    id: string,
    from: string,
    content: string,
    contentType: string,
    name: string | null,
  ): Promise<void> {
    return this._showPushedMessage({ event: 'message', id, from, content, contentType, name, account: '' });
  },

  async _showPushedMessage(pushed: PushedMessage): Promise<void> {
    if (!isForPeople(this, pushed)) return;
    const { accountId } = this.state;
    try {
      await this.waitForContactsLoaded();
      if (!this._isSignedIn(accountId) || this.isBlockedUri(pushed.from)) return;
      if (pushed.contentType === REQUEST) {
        this._handleNuvraRequest(pushed.from, pushed.content, { messageId: pushed.id, viaPush: true });
      } else if (pushed.contentType === LOCATION) {
        await meetStranger(this, pushed);
        this._registerMeetingRequestFromPush(pushed.from, pushed.content);
      } else await showBubble(this, pushed, accountId);
    } catch (error) {
      timestampedLog('[push] message', pushed.id, 'is not shown:', error);
    }
  },

  /** It was deleted, here or on another device, before the real one came. */
  _forgetPushedMessages(ids: readonly string[]): void {
    const { incomingMessage } = this.state;
    for (const [peer, { _id }] of Object.entries(incomingMessage))
      if (ids.includes(_id)) this._forgetPushedMessage(peer);
  },
});

/** Nobody has written the others. */
function isForPeople(root: Nuvra, { content, contentType, id }: PushedMessage): boolean {
  const isOwn = id === root.deviceId || root.uploadedFiles.has(id);
  return (
    id !== '' &&
    !isOwn &&
    contentType !== ZRTP_NEGOTIATION &&
    !isControlType(contentType) &&
    !content.startsWith('?OTR')
  );
}

async function showBubble(root: Nuvra, given: PushedMessage, accountId: string): Promise<void> {
  const { from, name } = given;
  const id = await root._idHere(given.id, from);
  const pushed = { ...given, id };
  if (root._isShown(id) || root.lookupContact(from)?.unread.includes(id) || (await isKnown(root, pushed))) return;
  if (!root._isOpenChat(from)) nameSender(root, from, name?.trim() ?? '');
  const message = asMessage(pushed, accountId);
  const opened = await root._openBody(message);
  if (opened.why || parseChunkMarker(opened.text ?? message.content)) return;
  // The connection, or another device of the user, may have been faster.
  if (!root._isSignedIn(accountId) || (await isKnown(root, pushed)) || !root._isSignedIn(accountId)) return;
  const incoming = readIncoming(message, opened.text, accountId);
  if (!incoming?.isShown) return;
  const { encrypted, file, peer } = incoming;
  const bubble = { ...nuvra2ChatMessage(incoming), encrypted };
  root.setState(({ incomingMessage }) => ({ incomingMessage: { ...incomingMessage, [peer]: bubble } }));
  root._appendContactMessage(peer, bubble);
  if (file) root._session.after(DOWNLOAD_AFTER_MS, () => root.autoDownloadFile(file));
}

/** As if the journal had brought it: what its sender says is checked in the same way. */
const asMessage = ({ content, contentType, from, id }: PushedMessage, receiver: string): JournalEntry => ({
  id,
  content,
  contentType,
  sender: { uri: from, displayName: from, toString: () => from },
  receiver,
  timestamp: new Date(),
  time: new Date().toISOString(),
  state: null,
  dispositionNotification: [],
  metadata: null,
  metadataString: null,
});

/** Stored, whether shown or not, or deleted here. */
async function isKnown(root: Nuvra, { from, id }: PushedMessage): Promise<boolean> {
  const idOfSender = idThere(id, from);
  const isDeleted = await root._removedAmong(root.state.accountId, 'deleted', [idOfSender]);
  return isDeleted(idOfSender, from) || root._isStored(id);
}

/** Whoever writes for the first time, and says who they are, becomes a contact. */
function nameSender(root: Nuvra, from: string, name: string): void {
  if (!name || name.toLowerCase() === from.toLowerCase()) return;
  if (root.lookupContact(from)) return void root.applyPushDisplayName(from, name, 'messagePushDisplayName');
  const address = normalizeAnonymousUri(from);
  const contact = root.lookupContact(address, true, true);
  if (!contact) return;
  timestampedLog('[contacts] auto-create from push:', address);
  if (root._abNameIsEcho(contact.name, address)) contact.name = name;
  void root.saveNuvraContact(contact.uri, contact, 'incomingMessageFromPush:autoCreate');
}

async function meetStranger(root: Nuvra, { from, name }: PushedMessage): Promise<void> {
  if (root.lookupContact(from)) return;
  const contact = root.newContact(from, name);
  if (contact) await root.saveNuvraContact(contact.uri, contact, 'incomingMessageFromPush:location');
}
