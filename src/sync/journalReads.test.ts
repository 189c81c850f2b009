import { expect, test } from 'vitest';
import { BOB, catchUp, catchUpInPages, contact, journal, MALLORY, operation, start } from '../../test/catchUp';
import { type Given, openReceiver } from '../../test/receiver';

test('senders hear only what they have asked for, also when the chat is opened', async () => {
  const phone = await openReceiver();
  const ways = [[], ['positive-delivery'], ['display'], ['positive-delivery', 'display']];
  await catchUp(phone, journal(...ways.map((asked): [string, Given] => ['hello', { asked }])));
  await expect.poll(() => phone.values('select received from messages order by msg_id')).toEqual([2, 2, 1, 1]);
  await phone.nuvra.confirmRead(BOB, 'initial_load');
  const heard = ['delivered e1', 'delivered e3', 'displayed e2', 'displayed e3'];
  await expect.poll(() => phone.receipts.toSorted()).toEqual(heard.map((receipt) => `${receipt} to ${BOB}`));
});

test('what was read elsewhere is read here, and its senders hear nothing more', async () => {
  const phone = await openReceiver();
  await phone.hear('live', { id: 'live', at: start - 1000 });
  await phone.hear('just after it', { id: 'soon', at: start + 1001 });
  phone.receipts.length = 0;
  await catchUp(
    phone,
    journal(
      ['one'],
      operation('conversation-read', { contact: BOB }),
      // Bob's phone had no network when he wrote this.
      ['late', { at: start - 500 }],
      operation('conversation-read', { contact: BOB }, MALLORY),
    ),
  );
  expect(contact(phone, BOB)).toMatchObject({ unread: ['soon', 'e2'] });
  expect(await phone.values('select received from messages order by msg_id')).toEqual([2, 1, 2, 1]);
  expect(phone.receipts).toEqual([`delivered e2 to ${BOB}`]);
});

test('what was read elsewhere is read, though its sender has a clock that is fast', async () => {
  const phone = await openReceiver();
  const early = { id: 'early', at: start + 300_000 };
  await phone.hear('early', early);
  await catchUp(phone, journal(['early', early], operation('conversation-read', { contact: BOB }), ['new']));
  expect(contact(phone, BOB)).toMatchObject({ unread: ['e2'] });
  expect(await phone.values('select received from messages order by msg_id')).toEqual([1, 2]);
});

test('what is read elsewhere while this phone catches up does not stay unread here', async () => {
  const phone = await openReceiver();
  const [one, two] = journal(['one'], ['two']);
  await catchUpInPages(phone, [[one!], [two!]], () => phone.nuvra.readConversation(BOB));
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'two', unread: [] });
  await phone.hear('three', { id: 'three' });
  expect(contact(phone, BOB)).toMatchObject({ unread: ['three'] });
});

test('a missed call is still one when an earlier reading of the chat is replayed', async () => {
  const phone = await openReceiver();
  await phone.hear('one', { id: 'one', at: start });
  const { id } = phone.nuvra.lookupContact(BOB)!;
  const missed = { unread: ['a call'], lastCallTimestamp: new Date(start + 60_000) };
  await phone.nuvra.changeContact(id, () => missed, 'missedCallForeground');
  const read = operation('conversation-read', { contact: BOB });
  await catchUp(phone, journal(['one'], read));
  expect(contact(phone, BOB)).toMatchObject({ unread: ['a call'] });
  await catchUp(phone, journal([read[0], { ...read[1], at: start + 90_000 }]));
  expect(contact(phone, BOB)).toMatchObject({ unread: [] });
});
