import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { chunkArray } from '../foundation/chunkArray';
import { METADATA } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { MessageRow } from '../foundation/messageConverters';
import { DECRYPTED_AT_ONCE, FAILED, IS_SEALED, KEEP_FAILED, OPENED } from '../messaging/conversation/decryptStored';
import { isLocationAction, parseMetadataRecord } from '../messaging/metadataRecords';

/**
 * There are few, and an index has them. The user's own are marked as well, but can be read: with their voice messages they
 * grow large. For the sake of the order alone, the database would read all messages instead.
 */
const SEALED_NOTES = `select msg_id, content, content_type, from_uri from messages
  where account = ? and encrypted = 1 and content_type = '${METADATA}' and content not like '{%'
  order by +unix_timestamp, timestamp`;
const KEEP_NOTE = `update messages set content_encrypted = content, content = ?, related_msg_id = ?, related_action = ?,
  encrypted = ${OPENED} where ${IS_SEALED}`;

/** Replies, captions and reactions that came before the account had its key on this phone. */
export const sealedNotes = operations({
  /** Follows each reading of a chat: until they are opened, nobody knows which messages they are about. */
  async _openSealedNotes(): Promise<void> {
    const { accountId: account, keys } = this.state;
    if (!keys?.private) return;
    try {
      const rows = rowsOf(await this.ExecuteQuery(SEALED_NOTES, [account])) as unknown as MessageRow[];
      let opened = 0;
      for (const some of chunkArray(rows, DECRYPTED_AT_ONCE)) {
        const notes = await Promise.all(some.map((row) => this.decryptMessage(row, keys.private, account)));
        for (const note of notes) await keepNote(this, account, note);
        opened += notes.filter(({ encrypted }) => encrypted === OPENED).length;
      }
      const { selectedContact } = this.state;
      if (opened > 0 && selectedContact) await this.getMessages(selectedContact, { origin: 'opened-notes' });
    } catch (error) {
      timestampedLog('[message] what was said about messages stays closed:', (error as Error).message);
    }
  },
});

async function keepNote(
  root: Nuvra,
  account: string,
  { content, encrypted, from_uri, msg_id }: MessageRow,
): Promise<void> {
  if (encrypted === FAILED) await root.ExecuteQuery(KEEP_FAILED, [account, msg_id]);
  if (encrypted !== OPENED) return;
  const record = parseMetadataRecord(content);
  if (!record || isLocationAction(record.action)) {
    await root.ExecuteQuery(`delete from messages where ${IS_SEALED}`, [account, msg_id]);
    return;
  }
  const { action, messageId = null, value } = record;
  await root.ExecuteQuery(KEEP_NOTE, [content ?? '', messageId, action, account, msg_id]);
  if (messageId && root._isSignedIn(account)) await root.updateMetadataFromRemote(messageId, action, value, from_uri);
}
