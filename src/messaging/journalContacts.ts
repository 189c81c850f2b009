import type { Contact } from '../contacts/contact';
import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';

export const journalContacts = operations({
  /** Whether the contact's row says already what the journal has found out. */
  async _journalContactUnchanged({ lastMessage, lastMessageId, timestamp, unread, uri }: Contact): Promise<boolean> {
    const found = [Math.floor(timestamp.getTime() / 1000), unread.join(','), lastMessage ?? '', lastMessageId ?? ''];
    try {
      const answer = await this.ExecuteQuery(
        `select timestamp, ifnull(unread_messages, ''), ifnull(last_message, ''), ifnull(last_message_id, '')
         from contacts where account = ? and uri = ? collate nocase limit 1`,
        [this.state.accountId, uri],
      );
      const stored = rowsOf(answer).flatMap((row) => Object.values(row));
      return stored.length > 0 && stored.every((value, index) => String(value) === String(found[index]));
    } catch {
      return false;
    }
  },
});
