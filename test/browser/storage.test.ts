import { expect, test } from 'vitest';
import { openPhone } from './openPhone';

const ROWS_IN_A_BATCH = 10;

/** As a page does that was closed in the middle of its work. Runs in another one; answers once it holds the files. */
async function holdDatabaseFiles(phone: string): Promise<void> {
  const hold = async (name: string): Promise<void> => {
    type Handle = { close(): void };
    type File = { createSyncAccessHandle(): Promise<Handle> };
    let folder = await navigator.storage.getDirectory();
    for (const part of ['phones', name, 'sqlite', '.opaque']) folder = await folder.getDirectoryHandle(part);
    for await (const file of (folder as unknown as { values(): AsyncIterable<File> }).values()) {
      let handle: Handle | null = null;
      while (!handle) handle = await file.createSyncAccessHandle().catch(() => null);
      setTimeout(() => handle.close(), 2000);
    }
    postMessage('held');
  };
  const script = new Blob([`(${String(hold)})(${JSON.stringify(phone)})`], { type: 'text/javascript' });
  const worker = new Worker(URL.createObjectURL(script));
  await new Promise((held) => Object.assign(worker, { onmessage: held }));
}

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

test('a phone starts with all its data, though the page before has not quite let go of it', async () => {
  const [alice, bob] = [await openPhone('alice'), await openPhone('bob')];
  await alice.inApp(async ({ databases }) => {
    const database = await databases.open('test.db');
    await database.executeSql(`create table letters as select 'Dear Bob' as text`);
  });
  await alice.kill();
  await bob.page.evaluate(holdDatabaseFiles, 'alice');
  const again = await openPhone('alice');
  const found = await again.inApp(async ({ databases }) => {
    const database = await databases.open('test.db');
    return (await database.executeSql('select text from letters')).rows.item(0);
  });
  expect(found).toEqual({ text: 'Dear Bob' });
});
