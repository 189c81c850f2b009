import type { Contact } from '../contacts/contact';
import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { FILE } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { fileMessage, requestMessage, supportFileName } from './supportFile';

const KEY_WITHIN_MS = 10_000;
const CHAT_WITHIN_MS = 5000;
/** Where somebody stands in the list of contacts with whom the user has never spoken. */
const LONG_AGO_MS = 90 * 24 * 60 * 60 * 1000;

export interface SupportRequestOptions {
  /** Nobody has asked for it: the user hears and sees nothing of it. */
  silent?: boolean;
}

/** A reason that the user should read. */
class Refusal extends Error {}

export const supportRequest = operations({
  /**
   * Sends a text to support: a short request and the text as a file, both sealed. Answers whether the file is on its way;
   * it never fails.
   */
  async requestSupportFromLogs(
    body: string,
    account: string,
    subject = 'Request for support',
    { silent = false }: SupportRequestOptions = {},
  ): Promise<boolean> {
    const session = this._session;
    timestampedLog('[account] requestSupportFromLogs start', 'account=', account, 'bodyLen=', body.length);
    const support = phone.deployment.supportAddress;
    const say = (text: string): void => {
      if (!silent && session.lasts) void tellInChat(this, support, text);
    };
    if (!account || isSameAddress(account, support)) {
      console.log(account ? '[account] refusing to send support request to self' : '[account] no account');
      return false;
    }
    const wasKnown = this.lookupContact(support) !== null;
    try {
      checkConnection(this);
      const file = await writeFile(body, account);
      const contact = this.lookupContact(support, true, true);
      if (!session.lasts || !contact) return false;
      if (!silent) openChat(this, contact);
      await findKey(this, contact, silent);
      if (!session.lasts) return false;
      if (!(await this.sendMessage(support, requestMessage(subject, silent))))
        console.log('[support-share] sending request text failed');
      if (!session.lasts) return false;
      const isOnItsWay = await this.sendMessage(support, fileMessage(file, account, support, silent, FILE), FILE);
      if (!isOnItsWay) throw new Refusal('Failed to upload log file');
      say('Please describe the problem or send screenshots');
      return true;
    } catch (error) {
      console.log('[support-share]', (error as Error).message);
      if (error instanceof Refusal) say(error.message);
      return false;
    } finally {
      if (silent && !wasKnown && session.lasts) await moveDown(this, support).catch(console.warn);
    }
  },
});

function checkConnection(root: Nuvra): void {
  if (!root.canSend()) throw new Refusal('Connection not ready, please try again');
  if (!root.state.fileTransferUrl) throw new Refusal('File transfer service not available');
}

async function writeFile(body: string, account: string): Promise<{ path: string; filename: string; filesize: number }> {
  const filename = supportFileName(account, new Date());
  const path = `${phone.files.caches}/${filename}`;
  try {
    await phone.files.writeText(path, body);
  } catch (error) {
    console.log('[support-share] failed to write log file', (error as Error).message);
    throw new Refusal('Could not save logs to a file');
  }
  const { size } = await phone.files.stat(path).catch(() => ({ size: 0 }));
  return { path, filename, filesize: size };
}

function openChat(root: Nuvra, contact: Contact): void {
  if (root.state.selectedContact?.uri === contact.uri) return;
  root._loadedChat = null;
  root.selectContact(contact);
}

/** Nothing leaves unsealed that nobody has asked for; what the user sends goes as their other messages do. */
async function findKey(root: Nuvra, contact: Contact, silent: boolean): Promise<void> {
  if (silent && !root.state.keys?.public) throw new Refusal('The account has no keys yet');
  if (!contact.publicKey) root.lookupPublicKey(contact);
  const hasKey = (): boolean => Boolean(root.lookupContact(contact.uri)?.publicKey);
  if (await root._waitUntil(hasKey, KEY_WITHIN_MS)) return;
  console.log('[support-share] no public key for', contact.uri, '— aborting before sending anything');
  throw new Refusal('Could not retrieve support public key. Please try again in a moment.');
}

/** As a notice, unless the chat with support is open; there it would go under while the messages are still being read. */
async function tellInChat(root: Nuvra, support: string, text: string): Promise<void> {
  const isOpen = (): boolean => root.state.selectedContact?.uri === support;
  if (isOpen()) await root._waitUntil(() => !isOpen() || root._loadedChat === support, CHAT_WITHIN_MS);
  if (isOpen()) await root.renderSystemMessage(support, text, 'outgoing');
  else root.postSystemNotification(text);
}

/** Support became a contact only through the report. */
async function moveDown(root: Nuvra, support: string): Promise<void> {
  const contact = root.lookupContact(support);
  if (!contact) return;
  await root.changeContact(
    contact.id,
    () => ({ timestamp: new Date(Date.now() - LONG_AGO_MS) }),
    'silent-support-sort-restore',
  );
  console.log('[support-share] normalized Support contact sort position (silent report)');
}
