import { expect, test } from 'vitest';
import { memoryGround } from '../memory/memoryGround';
import { DatabaseLines } from './DatabaseLines';
import { databasesFor } from './databases';

test('a row comes back', async () => {
  const lines = new DatabaseLines(memoryGround().runSql);
  const over = new AbortController();
  const db = await databasesFor(lines, {
    over: over.signal,
    reportError: () => {},
    emit: () => {},
    close: () => {},
  }).open('a.db');
  await db.executeSql('create table t(a)');
  await new Promise<void>((done, failed) =>
    db.transaction((tx) => tx.executeSql('insert into t values(?)', ['x']), failed, done),
  );
  const { rows } = await db.executeSql('select * from t');
  expect(rows.item(0)).toEqual({ a: 'x' });
});
