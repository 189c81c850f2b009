import { expect, test } from 'vitest';
import { changeState } from '../../test/changeState';
import { OWN, offlineAccount } from '../../test/offlineAccount';
import type { MessageMetadata } from '../contacts/contact';

const BOB = 'bob@alpha.test';

const said = (action: string, value: string, author = OWN): MessageMetadata => ({
  messageId: 't1',
  metadataId: action,
  action,
  value,
  author,
  timestamp: Date.now(),
  uri: BOB,
});

test('an answer that is sent again is still an answer, and its other notes stay with those who made them', async () => {
  const { nuvra, values } = await offlineAccount();
  const messagesMetadata = { t1: [said('reply', 'm0'), said('label', 'Mine', BOB)] };
  await changeState(nuvra, { contactsLoaded: true, messagesMetadata });
  const failed = { _id: 't1', key: 't1', text: 'Yes', createdAt: new Date(), contentType: 'text/plain', failed: true };
  await nuvra.reSendMessage({ ...failed, direction: 'outgoing', metadata: {}, user: {} }, BOB);
  const [id] = await values(`select msg_id from messages where content = 'Yes'`);
  const notes = await values(`select related_msg_id || ' ' || related_action || ' ' || json_extract(content, '$.value')
    from messages where related_action is not null`);
  expect(notes).toEqual([`${String(id)} reply m0`]);
});

test('a text that this phone can not read is not sent again, and stays on all devices', async () => {
  const { insert, nuvra, values } = await offlineAccount();
  const sealed = '-----BEGIN PGP MESSAGE-----\n\n-----END PGP MESSAGE-----';
  const row = { msg_id: 't1', from_uri: OWN, to_uri: BOB, direction: 'outgoing', content_type: 'text/plain' };
  await insert('messages', { ...row, content: sealed, encrypted: 3, unix_timestamp: 1 });
  await changeState(nuvra, { contactsLoaded: true });
  const [message] = await nuvra.getMessages(BOB);
  await nuvra.reSendMessage(message!, BOB);
  expect(await values('select content from messages')).toEqual([sealed]);
  expect(nuvra.outgoingJournalEntries).toEqual({});
});
