import { operations } from '../core/operations';
import { LOCATION } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { IS_NO_OWED_END } from '../foundation/tables/messages';
import { BUBBLES, VISIBLE } from '../messaging/conversation/conversationQuery';
import { exchangedWith } from './conversationRows';

/** Which present marks the new one replaces. What still waits here was not known where the others were removed. */
const REPLACED = { 0: '= 1', 1: '= 0', 2: `< 2 and (ifnull(pending, 0) = 0 or content_type = '${LOCATION}')` };

/** Hiding a conversation and showing it again. Nothing is removed. */
export const hiddenMessages = operations({
  /** 1 hides, 0 shows, and 2 hides for good, as single messages are that were removed elsewhere. */
  async _setMessagesDeletedForUri(address: string, flag: 0 | 1 | 2, untilMs?: number): Promise<void> {
    const session = this._session;
    const exchanged = exchangedWith(this.state.accountId, [address]);
    const until = untilMs === undefined || Number.isNaN(untilMs) ? Number.MAX_SAFE_INTEGER : untilMs;
    let left: unknown[] = [];
    try {
      await this.ExecuteQuery(
        `update messages set deleted = ?
          where ${exchanged.text} and ifnull(deleted, 0) ${REPLACED[flag]} and ifnull(unix_timestamp, 0) <= ? and ${IS_NO_OWED_END}`,
        [flag, ...exchanged.values, Math.floor(until / 1000)],
      );
      const later = `select msg_id from messages where ${exchanged.text} and content_type = '${LOCATION}' and ${VISIBLE}`;
      if (untilMs !== undefined)
        left = rowsOf(await this.ExecuteQuery(later, exchanged.values)).map(({ msg_id }) => msg_id);
    } catch (error) {
      timestampedLog('[trash] messages of', address, flag ? 'not hidden:' : 'not shown:', error);
    }
    if (flag !== 0 && session.lasts) this._locationEngine.stopSharesWith([address], new Set(left));
  },

  /** In milliseconds since 1970; 0 when no message is visible. What follows the beginning of a share is none. */
  async _newestMessageMsForUri(address: string): Promise<number> {
    const exchanged = exchangedWith(this.state.accountId, [address]);
    try {
      const [row] = rowsOf(
        await this.ExecuteQuery(
          `select max(unix_timestamp) as newest from messages where ${exchanged.text} and ${BUBBLES} and ${VISIBLE}`,
          exchanged.values,
        ),
      );
      return (Number(row?.['newest']) || 0) * 1000;
    } catch (error) {
      timestampedLog('[trash] newest message of', address, 'is unknown:', error);
      return 0;
    }
  },
});
