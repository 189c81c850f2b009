import { expect, test } from 'vitest';
import { OWN, offlineAccount } from '../../test/offlineAccount';

const BOB = 'bob@alpha.test';

test('files that other devices have freed at the same moment go once, and stay when they are fetched again', async () => {
  const { message, nuvra, values } = await offlineAccount();
  for (const id of ['one', 'two']) {
    const parties = { sender: { uri: BOB }, receiver: { uri: OWN } };
    const transfer = { transfer_id: id, filename: 'a.pdf', url: 'https://files.test/a.pdf', ...parties };
    await message(id, BOB, { content_type: 'application/nuvra-file-transfer', metadata: JSON.stringify(transfer) });
  }
  const purge = (id: string): Promise<void> =>
    nuvra.applyFilesPurge(JSON.stringify({ purge_id: `of ${id}`, device_id: 'tablet', ids: [id] }), 'journal', null);
  const purged = (): Promise<unknown[]> =>
    values(`select json_extract(metadata, '$.purged') from messages order by msg_id`);
  await Promise.all([purge('one'), purge('two')]);
  expect(await purged()).toEqual([1, 1]);
  for (const id of ['one', 'two']) await nuvra.saveTransfer(OWN, id, { purged: false });
  await Promise.all([purge('one'), purge('two')]);
  expect(await purged()).toEqual([0, 0]);
});

test('recordings that are nowhere else stay, and of what the server has given up only the user removes the last copy', async () => {
  const { message, nuvra, phone, values } = await offlineAccount();
  const url = 'https://files.test/a.pdf';
  const files = { recording: {}, expired: { url, until: '2020-01-01T00:00:00Z' }, there: { url } };
  for (const [id, about] of Object.entries(files)) {
    const transfer = { transfer_id: id, filename: 'a.pdf', sender: { uri: BOB }, receiver: { uri: OWN }, ...about };
    await message(id, BOB, { content_type: 'application/nuvra-file-transfer', metadata: JSON.stringify(transfer) });
    const folder = `${phone.files.documents}/${OWN}/${BOB}/${id}`;
    await phone.files.makeFolder(folder);
    await phone.files.writeText(`${folder}/a.pdf`, 'text');
  }
  const purged = (): Promise<unknown[]> => values(`select msg_id from messages where metadata ->> 'purged' order by 1`);
  const purge = { purge_id: 'all', device_id: 'tablet', ids: Object.keys(files) };
  await nuvra.applyFilesPurge(JSON.stringify(purge), 'journal', null);
  expect(await purged()).toEqual(['there']);
  const { rows } = await nuvra.loadFreeSpaceInventory();
  expect(rows).toMatchObject([{ id: 'expired', isLastCopy: true }]);
  expect(await nuvra.freeUpSpace(rows, {})).toMatchObject({ freed: 4, ids: ['expired'], errors: 0 });
  expect(await purged()).toEqual(['expired', 'there']);
  expect(await values('select count(*) from messages')).toEqual([3]);
});
