import type { KeyValue } from '../../src/platform/keyValue';
import type { DatabaseLines } from './DatabaseLines';
import type { Row, Value } from '../../src/platform/database';

const FILE = 'keyvalue.db';
const TABLE = 'create table if not exists pairs(key text primary key, value text not null) without rowid';

/** Pairs of texts in a database of their own, which the phone itself reads and writes too. */
export function keyValueStore(databases: DatabaseLines): KeyValue {
  const ask = async (text: string, values: Value[]): Promise<Row[]> => {
    const [, answer] = await databases.runTogether(FILE, [{ text: TABLE }, { text, values }]);
    return answer!.rows;
  };
  const removeMany = async (keys: string[]): Promise<void> => {
    await ask('delete from pairs where key in (select value from json_each(?))', [JSON.stringify(keys)]);
  };
  return {
    get: async (key) =>
      ((await ask('select value from pairs where key = ?', [key]))[0]?.['value'] ?? null) as string | null,
    set: async (key, value) => void (await ask('insert or replace into pairs values(?, ?)', [key, value])),
    remove: (key) => removeMany([key]),
    removeMany,
    keys: async () => (await ask('select key from pairs order by key', [])).map((row) => row['key'] as string),
  };
}
