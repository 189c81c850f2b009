import type { Database, Row, Value } from '../../src/platform/database';
import type { KeyValue } from '../../src/platform/keyValue';

/** Pairs of texts, in a database of their own. */
export function keyValueIn(opening: Promise<Database>): KeyValue {
  const ready = opening.then(async (database) => {
    await database.executeSql('create table if not exists pairs(key text primary key, value text) without rowid');
    return database;
  });
  const ask = async (text: string, values: Value[] = []): Promise<Row[]> => {
    const { rows } = await (await ready).executeSql(text, values);
    return Array.from({ length: rows.length }, (_, index) => rows.item(index));
  };
  const removeMany = async (keys: string[]): Promise<void> => {
    await ask('delete from pairs where key in (select value from json_each(?))', [JSON.stringify(keys)]);
  };
  return {
    async get(key) {
      const [pair] = await ask('select value from pairs where key = ?', [key]);
      return (pair?.['value'] ?? null) as string | null;
    },
    set: async (key, value) => void (await ask('insert or replace into pairs values(?, ?)', [key, value])),
    remove: (key) => removeMany([key]),
    removeMany,
    keys: async () => (await ask('select key from pairs order by key')).map((pair) => pair['key'] as string),
  };
}
