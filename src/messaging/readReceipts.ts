import { hasTag } from '../contacts/contactTags';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { timestampedLog } from '../foundation/log';
import { NoAnswer } from '../nuvrartc';
import type { Disposition } from '../nuvrartc/types';
import { idThere } from './takenIds';
import { type Receipt, type ReceiptProgress, receiptAddress, receivedAfter, withheld } from './receiptRules';

/** Some receipts must not go out, and some the server doesn't take. What is owed goes out once there is a connection. */
export type Telling = 'told' | 'withheld' | 'refused' | 'owed';

/** Tells senders that their messages came, and that they were seen. */
export const readReceipts = operations({
  /** Answers whether it went out. With `record` the message's row remembers the outcome; without one, it is still owed. */
  async sendDispositionNotification(
    receipt: Receipt,
    state: Disposition = 'displayed',
    record = false,
  ): Promise<boolean> {
    return (await tell(this, receipt, state, record)) === 'told';
  },

  /** A voice message was seen once it plays. */
  markAudioMessageDisplayed({ _id, metadata, contentType, createdAt, user }: ChatMessage): void {
    const id = metadata?.transfer_id ?? _id;
    if (!metadata || !id || this.messagesConfirmedRead.has(id)) return;
    const sender = { uri: metadata.sender?.uri ?? user._id ?? '' };
    const timestamp = metadata.timestamp ?? createdAt;
    void this._tellOnce({ id, sender, timestamp, metadata, contentType }, 'displayed');
  },

  /** Once, as long as the chat is open. What did not go out is tried again the next time. */
  async _tellOnce(receipt: Receipt, state: Disposition): Promise<Telling> {
    this.messagesConfirmedRead.add(receipt.id);
    const telling = await tell(this, receipt, state, true);
    if (telling === 'refused' || telling === 'owed') this.messagesConfirmedRead.delete(receipt.id);
    return telling;
  },
});

async function tell(root: Nuvra, receipt: Receipt, state: Disposition, record: boolean): Promise<Telling> {
  const { account, accountId, accountSetting } = root.state;
  if (root._isOwnAddress(receipt.sender.uri)) return 'withheld';
  // Whether anybody may know what was read stands in the address book.
  if (state === 'displayed' && !root._knowsPeople()) return 'owed';
  const contact = root.lookupContact(receipt.sender.uri);
  const hold = withheld(receipt, state, {
    readReceipts: accountSetting['privacy']?.['readReceipts'] !== false,
    mayHear: !(contact && hasTag(contact, 'noread')) && !root.isBlockedUri(receipt.sender.uri),
  });
  if (hold) {
    if (record || hold.always) await recordReceipt(root, accountId, receipt.id, hold.received);
    return 'withheld';
  }
  const address = receiptAddress(receipt);
  if (!address) {
    if (record) await recordReceipt(root, accountId, receipt.id, receivedAfter(state));
    return 'withheld';
  }
  if (!account || !root.canSend()) return 'owed';
  const error = await new Promise<Error | null | undefined>((answered) => {
    account.sendDispositionNotification(
      address.peer,
      idThere(receipt.id, receipt.sender.uri),
      address.timestamp,
      state,
      answered,
    );
  });
  if (error) {
    timestampedLog(`[message] ${receipt.id}: "${state}" did not go out:`, error.message);
    return error instanceof NoAnswer ? 'owed' : 'refused';
  }
  if (record) await recordReceipt(root, accountId, receipt.id, receivedAfter(state));
  return 'told';
}

/** Receipts overtake each other, but a row never goes back. */
async function recordReceipt(root: Nuvra, account: string, id: string, received: ReceiptProgress): Promise<void> {
  try {
    await root.ExecuteQuery(
      `update messages set received = ?1
       where account = ?2 and msg_id = ?3 and direction = 'incoming' and ifnull(received, 0) < ?1`,
      [received, account, id],
    );
  } catch (error) {
    timestampedLog(`[message] ${id}: the receipt was not recorded:`, (error as Error).message);
  }
}
