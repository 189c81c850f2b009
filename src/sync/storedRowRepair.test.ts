import { expect, test } from 'vitest';
import { offlineAccount } from '../../test/offlineAccount';

const BOB = 'bob@alpha.test';

test('rows from before there were categories and links get both, once', async () => {
  const { message, nuvra, phone, values } = await offlineAccount();
  const marks = ['sql.categoryBackfill.v19', 'sql.hasLinkBackfill.v18'];
  await expect.poll(() => Promise.all(marks.map(phone.keyValue.get))).toEqual(['1', '1']); // an empty database is done
  await phone.keyValue.removeMany(marks);
  for (let number = 0; number < 1100; number += 1) void message(`m${number}`, BOB, { content: 'hello' });
  await message('link', BOB, { content: 'see www.alpha.test' });
  await message('sealed', BOB, { content: '-----BEGIN PGP MESSAGE-----', encrypted: 1 });
  await message('file', BOB, { content_type: 'application/nuvra-file-transfer', metadata: '{"filename":"a.png"}' });
  await message('note', BOB, { content_type: 'application/nuvra-message-metadata', content: '{}' });
  const count = (): Promise<unknown[]> =>
    values(
      `select category || ' ' || ifnull(has_link, '?') || ' ' || count(*) from messages group by category, has_link`,
    );
  await nuvra._backfillMessageCategories();
  await nuvra._backfillHasLink();
  expect(await count()).toEqual([null, 'image ? 1', 'text ? 1', 'text 0 1100', 'text 1 1']);

  await nuvra.ExecuteQuery('update messages set category = null');
  await nuvra._backfillMessageCategories();
  expect(await values('select max(category) from messages')).toEqual([null]);
});

test('a message that lost its text gets it back when it comes again', async () => {
  const { message, nuvra, values } = await offlineAccount();
  await message('empty', BOB, { content: '' });
  await message('full', BOB, { content: 'mine' });
  expect(await nuvra.healEmptyTextMessages()).toMatchObject([{ msg_id: 'empty' }]);
  for (const msg_id of ['empty', 'full']) {
    const row = { account: nuvra.state.accountId, msg_id, from_uri: BOB, to_uri: '', encrypted: 2, category: 'text' };
    await nuvra._backfillEmptyMessageContent({ ...row, content: 'hello' });
    await nuvra._backfillEmptyMessageContent({ ...row, content: null });
  }
  expect(await values('select content from messages order by msg_id')).toEqual(['hello', 'mine']);
});
