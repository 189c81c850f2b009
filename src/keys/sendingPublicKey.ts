import { isSameAddress } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isAnonymous, isConferenceUri, isPhoneNumber } from '../foundation/addresses';
import { domainOf } from '../foundation/addressParts';
import { PUBLIC_KEY } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { serverAnswer } from './serverAnswer';

/** The own public key on its way to the server, which publishes it, and to people whom that does not reach. */
export const sendingPublicKey = operations({
  /** To the own address it is published; with `force`, also in place of another one. */
  async sendPublicKey(address?: string, force = false): Promise<void> {
    if (!address || isSameAddress(address, this.state.accountId)) await publishKey(this, force);
    else await sendKeyTo(this, address);
  },

  async sendPublicKeyToUri(address: string): Promise<void> {
    timestampedLog('[keys] public key for', address, 'sendPublicKeyToUri');
    await this.sendPublicKey(address);
  },

  /** Nobody there can look keys up here, nor the other way round. */
  _isAtOtherServer(address: string): boolean {
    const { accountId, defaultConferenceDomain } = this.state;
    const domain = domainOf(address);
    if (!domain || domain === domainOf(accountId)) return false;
    return !isPhoneNumber(address) && !isConferenceUri(address, defaultConferenceDomain);
  },

  async _introduceKeyTo(address: string): Promise<void> {
    const marks = this.sentPublicKeyUris;
    if (!this._isAtOtherServer(address) || marks.has(address)) return;
    marks.add(address);
    if (!(await sendKeyTo(this, address))) marks.delete(address);
  },
});

/** Answers whether the server has taken it. */
async function sendKeyTo(root: Nuvra, address: string): Promise<boolean> {
  try {
    if (isAnonymous(address)) throw new Error('it tells whose it is');
    // Sealed for this phone's key, nothing could be read on the account's other phones.
    if (root.state.keyDifferentOnServer) throw new Error('another one is published');
    await handOverKey(root, address);
    return true;
  } catch (error) {
    timestampedLog('[keys] public key not sent to', address, (error as Error).message);
    return false;
  }
}

/** The server publishes what the account sends to itself. */
async function publishKey(root: Nuvra, force: boolean): Promise<void> {
  const { account, accountId, keys } = root.state;
  const session = root._session;
  if (force && keys?.public) root._keyChosenFor = accountId;
  root.mustSendPublicKey = !root.canSend();
  if (root.mustSendPublicKey || !account || !keys?.public) return;
  try {
    // Nobody may replace another phone's key without being asked.
    if (root._keyChosenFor !== accountId && (await root._askForPublishedKey()) !== null) return;
    await handOverKey(root, accountId);
  } catch (error) {
    timestampedLog('[keys] public key not published:', (error as Error).message);
    if (session.lasts) root.mustSendPublicKey = true;
    return;
  }
  if (!session.lasts) return;
  root._keyChosenFor = null;
  root._publishedKeyFound(account, keys.public);
  // The decision that waits for this must see it.
  root.setState({ keyDifferentOnServer: false });
}

async function handOverKey(root: Nuvra, address: string): Promise<void> {
  const { account, keys } = root.state;
  if (!account || !root.canSend()) throw new Error('not connected');
  if (!keys?.public) throw new Error('there is none yet');
  const options = { id: phone.crypto.uuid(), timestamp: new Date() };
  await serverAnswer((answered) =>
    account.sendMessage(root._wireUri(address), keys.public, PUBLIC_KEY, options, answered),
  );
}
