import type { Condition } from '../contacts/conversationRows';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { isText } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { MessageRow } from '../foundation/messageConverters';
import { rowPeer } from '../messaging/bulkDeleteCodec';
import { BUBBLE_COLUMNS } from '../messaging/conversation/conversationPage';
import { type Conversation, rowsBetween } from '../messaging/conversation/conversationQuery';
import { PARTIAL } from '../messaging/incomingChunks';
import type { NewMessageRow } from '../messaging/messageRows';
import type { Row, Value } from '../platform/database';
import { phone } from '../platform/phone';

type LateColumn = 'category' | 'has_link';

const ROWS_AT_ONCE = 500;
const COLUMNS = 'rowid, content_type, metadata, related_action, content';
/** What the user has sent sealed is marked as well, but readable here. */
const UNSEEN_TEXT = `category = 'text' and has_link is null
  and ifnull(content, '') not like '-----BEGIN PGP MESSAGE-----%'`;

const textOrNull = (value: Value | undefined): string | null => (typeof value === 'string' ? value : null);

/** Fills what rows lack that are older than a column, or that were stored before their text could be read. */
export const storedRowRepair = operations({
  async _backfillMessageCategories(): Promise<void> {
    await backfillOnce(this, 'sql.categoryBackfill.v19', 'category', 'category is null', this._categoryOfRow);
  },

  async _backfillHasLink(): Promise<void> {
    await backfillOnce(this, 'sql.hasLinkBackfill.v18', 'has_link', UNSEEN_TEXT, this._linkInRow);
  },

  /** For who asks for links: texts that were sent or opened since have not been looked at. */
  async _findLinks(conversation: Conversation): Promise<void> {
    await lookForLinks(this, rowsBetween(conversation, COLUMNS, { text: UNSEEN_TEXT, values: [] }));
  },

  async _findAllLinks(account: string): Promise<void> {
    await lookForLinks(this, {
      text: `select ${COLUMNS} from messages where account = ? and ${UNSEEN_TEXT}`,
      values: [account],
    });
  },

  _categoryOfRow({ content, content_type, metadata, related_action }: Row): string | null {
    return this._classifyMessageCategory(
      textOrNull(content_type),
      textOrNull(metadata),
      textOrNull(related_action),
      textOrNull(content),
    );
  },

  _linkInRow({ content, content_type }: Row): 0 | 1 {
    return this._hasLinkInText(String(content_type), textOrNull(content));
  },

  /**
   * For a row that is there already: a body that has come takes the place of none, and a whole text that of its pieces.
   * `isRenewing`: a readable text replaces what is here of it, whatever that is.
   */
  async _backfillEmptyMessageContent(row: NewMessageRow, isRenewing = false): Promise<void> {
    const { account, category = null, content = null, content_encrypted = null, encrypted = null, msg_id } = row;
    const { content_type, from_uri, has_link = null, related_action = null } = row;
    if (!content) return;
    const isRenewable = isRenewing && encrypted !== 1 && isText(String(content_type));
    try {
      const { rowsAffected } = await this.ExecuteQuery(
        `update messages set content = ?1, content_encrypted = coalesce(?2, content_encrypted), encrypted = ?3,
           has_link = ?4, related_action = ?5, category = coalesce(nullif(category, ''), ?6)
         where account = ?7 and msg_id = ?8 and from_uri = ?9 collate nocase and (ifnull(content, '') = ''
           or (content <> ?1 and (related_action is '${PARTIAL}' or ?10)))`,
        [
          content,
          content_encrypted,
          encrypted,
          has_link,
          related_action,
          category,
          account,
          msg_id,
          this._chatAddress(from_uri),
          Number(isRenewable),
        ],
      );
      if (rowsAffected > 0) await showRenewed(this, account, msg_id);
    } catch (error) {
      timestampedLog('[message]', msg_id, 'stays as it is:', (error as Error).message);
    }
  },

  /** Lists texts that have lost their content, for the log. */
  async healEmptyTextMessages(account?: string): Promise<Row[]> {
    try {
      const result = await this.ExecuteQuery(
        `select msg_id, content_type, from_uri, to_uri, timestamp from messages
         where account = ? and ifnull(content, '') = '' and content_type like 'text/%' and ifnull(deleted, 0) = 0`,
        [account ?? this.state.accountId],
      );
      const empty = rowsOf(result);
      timestampedLog('[heal]', empty.length, 'texts without content');
      for (const row of empty) timestampedLog('[heal]', ...Object.values(row));
      return empty;
    } catch (error) {
      timestampedLog('[heal] not read:', (error as Error).message);
      return [];
    }
  },
});

/** Walks over all rows once: many rightly stay without a value. */
async function backfillOnce(
  root: Nuvra,
  mark: string,
  column: LateColumn,
  lacking: string,
  valueOf: (row: Row) => Value,
): Promise<void> {
  try {
    if ((await phone.keyValue.get(mark)) === '1') return;
    let last = 0;
    let rows: Row[];
    do {
      const next = `select ${COLUMNS} from messages where rowid > ? and ${lacking} order by rowid limit ${ROWS_AT_ONCE}`;
      rows = rowsOf(await root.ExecuteQuery(next, [last]));
      await fillColumn(root, column, rows, valueOf);
      last = Number(rows.at(-1)?.['rowid']);
    } while (rows.length > 0);
    await phone.keyValue.set(mark, '1');
  } catch (error) {
    timestampedLog(`[${column}] backfill failed:`, (error as Error).message);
  }
}

/** One statement for each value. */
async function fillColumn(root: Nuvra, column: LateColumn, rows: Row[], valueOf: (row: Row) => Value): Promise<void> {
  const byValue = new Map<Value, Value[]>();
  for (const row of rows) {
    const value = valueOf(row);
    byValue.set(value, [...(byValue.get(value) ?? []), row['rowid']!]);
  }
  byValue.delete(null);
  await Promise.all(
    [...byValue].map(([value, rowids]) =>
      root.ExecuteQuery(
        `update messages set ${column} = ? where rowid in (select value from json_each(?)) and ${column} is null`,
        [value, JSON.stringify(rowids)],
      ),
    ),
  );
}

async function lookForLinks(root: Nuvra, unseen: Condition): Promise<void> {
  let rows: Row[];
  do {
    rows = rowsOf(await root.ExecuteQuery(`${unseen.text} limit ${ROWS_AT_ONCE}`, unseen.values));
    await fillColumn(root, 'has_link', rows, root._linkInRow);
  } while (rows.length > 0);
}

async function showRenewed(root: Nuvra, account: string, id: string): Promise<void> {
  const result = await root.ExecuteQuery(
    `select ${BUBBLE_COLUMNS}, to_uri from messages where account = ? and msg_id = ?`,
    [account, id],
  );
  const rows = rowsOf(result) as unknown as (MessageRow & { to_uri: string })[];
  const [message] = await root._convertRows(rows);
  if (!message || !root._isSignedIn(account)) return;
  root._patchContactMessage(id, root._overlayMessage(message, root.state.messagesMetadata));
  root._renewPreview(rowPeer(rows[0] as unknown as Row), message, [id]);
}
