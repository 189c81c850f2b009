import { expect, test } from 'vitest';
import { OWN, offlineAccount } from '../../test/offlineAccount';
import { rowsOf } from '../foundation/database';
import type { Row } from '../platform/database';
import {
  buildDelete,
  buildRelatedSelect,
  buildSelect,
  type Criteria,
  chunks,
  fileTransferOf,
  parse,
  rowAction,
  type Statement,
  whyNot,
} from './bulkDeleteCodec';

const BOB = 'bob@alpha.test';
const FROM = '2026-01-01T00:00:00Z';
const UNTIL = '2026-02-01T00:00:00Z';
const whole = { category: 'image', contact: BOB, from: FROM, until: UNTIL };
const criteria: Criteria = {
  category: 'image',
  contentType: null,
  action: null,
  contact: BOB,
  fromMs: Date.parse(FROM),
  untilMs: Date.parse(UNTIL),
};

test.each<[string, unknown, string]>([
  ['text that is no JSON', '{', 'body is not JSON'],
  ['a number', '7', 'body is not an object'],
  ['null', 'null', 'body is not an object'],
  ['no criteria', {}, 'no criteria object'],
  ['ids', { criteria: { ...whole, ids: ['m1'] } }, 'selection by message ids is not supported, only criteria'],
  ['two kinds', { criteria: { ...whole, content_type: 'text/plain' } }, 'both category and content_type set'],
  ['no kind', { criteria: { ...whole, category: '' } }, 'missing scope: no category or content_type'],
  ['no contact', { criteria: { ...whole, contact: null } }, 'missing scope: no contact'],
  ['another category', { criteria: { ...whole, category: 'toString' } }, 'unknown category toString'],
  ['an action alone', { criteria: { ...whole, action: 'peaks' } }, 'action without content_type'],
  ['no end', { criteria: { ...whole, until: 0 } }, 'missing scope: no or bad until'],
  ['no start', { criteria: { ...whole, from: 'yesterday' } }, 'missing scope: no or bad from'],
  ['the first of several faults', { criteria: {} }, 'missing scope: no category or content_type'],
])('a request with %s is refused', (_what, body, error) => {
  expect(parse(body)).toEqual({ error });
});

test('what a request leaves out has its usual value', () => {
  expect(parse(JSON.stringify({ criteria: whole }))).toEqual({
    payload: { id: '(no id)', deviceId: null, files: true, cascade: false, criteria },
  });
  const { category: _, ...others } = whole;
  const request = { bulk_delete_id: 'b1', device_id: 'd1', files: false, cascade: true };
  expect(parse({ ...request, criteria: { ...others, content_type: 'Text/Plain', action: 'peaks' } })).toEqual({
    payload: {
      id: 'b1',
      deviceId: 'd1',
      files: false,
      cascade: true,
      criteria: { ...criteria, category: null, contentType: 'text/plain', action: 'peaks' },
    },
  });
});

test('only the named messages are selected and deleted', async () => {
  const { message, nuvra } = await offlineAccount();
  const [start, end] = [FROM, UNTIL].map((time) => Date.parse(time) / 1000);
  const picture = { category: 'image', unix_timestamp: start! };
  await message('received', BOB, picture);
  await message('sent', OWN, { ...picture, to_uri: BOB, unix_timestamp: end! - 1 });
  await message('without a time', BOB, { ...picture, unix_timestamp: null });
  await message('too late', BOB, { ...picture, unix_timestamp: end! });
  await message('too early', BOB, { ...picture, unix_timestamp: start! - 1 });
  await message('a text', BOB, { ...picture, category: 'text', related_msg_id: 'sent' });
  await message("somebody else's", 'carol@alpha.test', picture);
  await message('a note to self', OWN, picture);
  const ids = async (statement: Statement): Promise<unknown[]> =>
    rowsOf(await nuvra.ExecuteQuery(...statement)).map((row) => row['msg_id']);

  expect(new Set(await ids(buildSelect(OWN, criteria, [])))).toEqual(new Set(['received', 'sent', 'without a time']));
  expect(await ids(buildSelect(OWN, criteria, [OWN]))).toEqual(['a note to self']);
  expect(await ids(buildRelatedSelect(OWN, ['sent', 'received']))).toEqual(['a text']);
  const { rowsAffected } = await nuvra.ExecuteQuery(...buildDelete(OWN, ['received', "x') or 1=1 --"]));
  expect(rowsAffected).toBe(1);
});

test.each([
  ['its time is in the text', { timestamp: '"2026-01-15T12:00:00.000Z"' }, {}, null],
  ['the text says another time', { timestamp: '2026-03-15T12:00:00.000Z', unix_timestamp: 0 }, {}, 'period'],
  ['there is no time at all', {}, {}, 'period'],
  ['the query has checked its time', { unix_timestamp: 1 }, {}, null],
  ['it is sealed', { unix_timestamp: 1, content: '-----BEGIN PGP MESSAGE-----' }, { action: 'encrypted' }, null],
  ['it says the same', { unix_timestamp: 1, content: '{"action":"label"}' }, { action: 'label' }, null],
  ['it says something else', { unix_timestamp: 1, related_action: 'reply' }, { action: 'label' }, 'action'],
])('a row stays or goes: %s', (_why, row, more, expected) => {
  expect(whyNot(row, { ...criteria, ...more })).toBe(expected);
});

test('files and actions are found in what rows hold, whatever that is', () => {
  const file = { sender: { uri: BOB }, receiver: { uri: OWN }, url: 'http://files/1' };
  const row = (metadata: string | null, content_type = 'application/nuvra-file-transfer'): Row => ({
    content_type,
    metadata,
  });
  expect(fileTransferOf(row(JSON.stringify(file)))).toEqual(file);
  expect(fileTransferOf(row(JSON.stringify(file), 'text/plain'))).toBeNull();
  expect(fileTransferOf(row(JSON.stringify({ ...file, url: '' })))).toBeNull();
  expect(['null', '[]', '{', null].map((text) => fileTransferOf(row(text)))).toEqual([null, null, null, null]);
  expect(['null', '{"action":7}', 'hello', null].map((content) => rowAction({ content }))).toEqual([
    null,
    null,
    null,
    null,
  ]);
  expect(chunks([1, 2, 3, 4, 5], 2)).toEqual([[1, 2], [3, 4], [5]]);
});
