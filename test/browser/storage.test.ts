import { expect, test } from 'vitest';
import { openPhone } from './openPhone';

const ROWS_IN_A_BATCH = 10;

test('what the app stored is there after a reload, and after the page was killed while writing', async () => {
  const alice = await openPhone('alice');
  await alice.inApp(async ({ keyValue, files, databases }) => {
    await keyValue.set('greeting', 'hello');
    await files.writeText(`${files.documents}/letter.txt`, 'Dear Bob');
    const database = await databases.open('test.db');
    await new Promise<void>((done, failed) => {
      database.transaction((tx) => tx.executeSql('create table numbers(batch, number)'), failed, done);
    });
  });

  await alice.reload();
  await alice.inApp(async ({ databases }, rows) => {
    const database = await databases.open('test.db');
    const writeBatch = (batch: number): Promise<void> =>
      new Promise((done, failed) => {
        database.transaction(
          (tx) => {
            for (let number = 0; number < rows; number++)
              tx.executeSql('insert into numbers values(?, ?)', [batch, number]);
          },
          failed,
          done,
        );
      });
    await writeBatch(0);
    for (let batch = 1; batch < 2000; batch++) void writeBatch(batch);
  }, ROWS_IN_A_BATCH);
  await alice.kill();

  const again = await openPhone('alice');
  const found = await again.inApp(async ({ keyValue, files, databases }) => {
    const database = await databases.open('test.db');
    const { rows } = await database.executeSql('select count(*) as rows from numbers group by batch');
    return {
      greeting: await keyValue.get('greeting'),
      letter: await files.readText(`${files.documents}/letter.txt`),
      batches: Array.from({ length: rows.length }, (_, index) => rows.item(index)['rows']),
    };
  });
  expect(found).toMatchObject({ greeting: 'hello', letter: 'Dear Bob' });
  expect(found.batches.length).toBeGreaterThan(0);
  expect(new Set(found.batches)).toEqual(new Set([ROWS_IN_A_BATCH]));
});
