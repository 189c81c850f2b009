import type { Contact } from '../../contacts/contact';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { rowsOf } from '../../foundation/database';
import { timestampedLog } from '../../foundation/log';
import { matching, rowsBetween } from './conversationQuery';

/** How many messages a conversation has on one day. */
export interface DayCount {
  /** On the user's calendar: "2024-03-05". */
  day_id: string;
  count: number;
}

export const dayCounts = operations({
  /** How many messages of the conversation belong to each day, newest day first. */
  async getContactDateIndex(
    contact: Contact | string,
    category: string | null = null,
    { pinned = false }: { pinned?: boolean } = {},
  ): Promise<DayCount[]> {
    await this.waitForContactsLoaded();
    const conversation = { account: this.state.accountId, addresses: this._addressesOf(contact) };
    if (conversation.addresses.length === 0) return [];
    try {
      if (category === 'links') await this._findLinks(conversation);
      const { text, values } = matching({ category, pinned });
      const counted = { text: category ? text : `${text} and category is not null`, values };
      const rows = rowsBetween(conversation, 'unix_timestamp', counted);
      const result = await this.ExecuteQuery(
        `select strftime('%Y-%m-%d', unix_timestamp, 'unixepoch', 'localtime') as day_id, count(*) as count
         from (${rows.text}) group by day_id order by day_id desc`,
        rows.values,
      );
      return rowsOf(result).map(({ count, day_id }) => ({ day_id: String(day_id), count: Number(count) }));
    } catch (error) {
      timestampedLog('[message] days were not counted:', (error as Error).message);
      return [];
    }
  },
});

/** On this phone only. */
export const pins = operations({
  async pinMessage(id: string): Promise<void> {
    await pin(this, id, 1);
  },

  async unpinMessage(id: string): Promise<void> {
    await pin(this, id, 0);
  },
});

async function pin(root: Nuvra, id: string, pinned: 0 | 1): Promise<void> {
  try {
    await root._changeMessageRow(id, { pinned });
    await root.updateRenderMessageState(id, pinned ? 'pinned' : 'unpinned');
  } catch (error) {
    timestampedLog('[message]', id, 'was not pinned or unpinned:', (error as Error).message);
  }
}
