import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { jsonStore } from '../foundation/jsonStore';

/** "deleted": by the user, on this phone alone or not yet at the server. "taken back": by whoever wrote it. */
export type Removal = 'deleted' | 'taken back';

/** Of what was noted by id alone: whoever comes with it. */
const ANYBODY = '';

/**
 * Which messages must not come back by a road that still has them. Senders choose ids, so each is noted with its person:
 * with whom it was exchanged, or who took it back.
 */
export const removedMessages = operations({
  async _noteRemoved(
    account: string,
    removal: Removal,
    messages: Iterable<readonly [id: string, person: string]>,
    time = Date.now(),
  ): Promise<void> {
    const list = Array.from(messages, ([id, person]) => [id, this._peerKey(person)]);
    await this.ExecuteQuery(
      `insert or replace into removed_messages (account, removal, time, msg_id, person)
       select ?, ?, ?, json_extract(value, '$[0]'), json_extract(value, '$[1]') from json_each(?)`,
      [account, removal, time, JSON.stringify(list)],
    );
  },

  /** Answers the judge of messages with these ids. */
  async _removedAmong(
    account: string,
    removal: Removal,
    ids: readonly string[],
  ): Promise<(id: string, person: string) => boolean> {
    const found = await this.ExecuteQuery(
      `select msg_id, person from json_each(?) as ids
       cross join removed_messages on account = ? and msg_id = ids.value and removal = ?`,
      [JSON.stringify(ids), account, removal],
    );
    const people = new Map<unknown, string[]>();
    for (const { msg_id, person } of rowsOf(found)) people.set(msg_id, [...(people.get(msg_id) ?? []), String(person)]);
    return (id, person) =>
      people.has(id) &&
      [ANYBODY, ...this._addressesOf(person)].some((address) => people.get(id)!.includes(this._peerKey(address)));
  },

  /** What an earlier version has noted as deleted, and no sync has passed yet. */
  async _takeOverDeleted(account: string): Promise<void> {
    const key = `deletedHere.${account}:messages`;
    const notes = (await jsonStore.get<[string, number][]>(key).catch(() => null)) ?? [];
    const ids = notes.map(([id]) => [id, ANYBODY] as const);
    if (ids.length > 0) await this._noteRemoved(account, 'deleted', ids);
    await jsonStore.remove(key);
  },

  /** The server knows by now what was deleted before. */
  async _forgetDeletedBefore(account: string, time: number): Promise<void> {
    await this.ExecuteQuery(`delete from removed_messages where account = ? and removal = 'deleted' and time < ?`, [
      account,
      time,
    ]);
  },
});
