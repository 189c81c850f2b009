import { expect, onTestFinished, test, vi } from 'vitest';
import { BOB, catchUp, catchUpInPages, contact, journal, start, stored } from '../../test/catchUp';
import { changeState } from '../../test/changeState';
import { openReceiver } from '../../test/receiver';

/** In front of each of two pieces. */
const marked = (index: number): string =>
  `\u2060\u2061\u200c\u200d${['\u200b', '\u200c'][index]}\u200d\u200c\u200b\u2061\u2060`;

test('what was deleted here does not come back with the rest of a long text that is still being sent', async () => {
  const phone = await openReceiver();
  const [first, secret, second] = journal([`${marked(0)}Hello `], ['secret'], [`${marked(1)}Bob`]);
  await phone.hear('secret', { id: 'e1', at: start });
  await phone.nuvra.deleteMessage('e1', BOB, false);
  await catchUp(phone, [first!, secret!]);
  await catchUp(phone, [first!, secret!, second!]);
  expect(await stored(phone)).toEqual(['Hello Bob']);
});

test('a long text whose pieces come in different pages is one message', async () => {
  const phone = await openReceiver();
  const entries = journal([`${marked(0)}Hello `], ['other'], [`${marked(1)}Bob`]);
  await catchUpInPages(phone, [entries.slice(0, 2), entries.slice(2)]);
  expect(await stored(phone)).toEqual(['Hello Bob', 'other']);
  await catchUp(phone, entries);
  expect(await stored(phone)).toEqual(['Hello Bob', 'other']);
  expect(contact(phone, BOB)).toMatchObject({ unread: ['e1', 'e0'] });
});

test('long HTML that got short when it was cleaned leaves no fragment when it comes again', async () => {
  const phone = await openReceiver();
  const html = { contentType: 'text/html' };
  const script = `<script>${'long();'.repeat(600)}</script>`;
  const pieces = journal([`${marked(0)}<p>Hello</p>${script}`, html], [`${marked(1)}<p>Bob</p>`, html]);
  for (let times = 0; times < 2; times += 1) await catchUp(phone, pieces);
  expect(await stored(phone)).toEqual(['<p>Hello</p><p>Bob</p>']);
  expect(phone.nuvra._chunkBuffers).toEqual(new Map());
});

test('a long text that is being sent while the phone catches up is one message, also when the app ends meanwhile', async () => {
  const phone = await openReceiver();
  const rest = 'and so on '.repeat(500);
  const [earlier, first, second] = journal(['earlier'], [`${marked(0)}Hello `], [marked(1) + rest]);
  await catchUp(phone, [earlier!, first!]);
  await expect.poll(() => phone.nuvra.state.lastSyncId).toBe('e0'); // the beginning is only in memory
  await phone.hear(second!.content, { id: 'e2' });
  expect(await stored(phone)).toEqual(['earlier', `Hello ${rest}`]);
  await catchUp(phone, [first!, second!]);
  expect(await stored(phone)).toEqual(['earlier', `Hello ${rest}`]);
  await expect.poll(() => phone.nuvra.state.lastSyncId).toBe('e2');
});

test('a text with gaps is completed when the journal brings all of it, and its preview too', async () => {
  const phone = await openReceiver();
  const { nuvra } = phone;
  const [first, second] = journal([`${marked(0)}Hello `], [`${marked(1)}Bob`]);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await changeState(nuvra, { registrationState: 'registered' });
  await phone.hear(first!.content, { id: 'e0', at: start });
  vi.advanceTimersByTime(30_000);
  vi.useRealTimers();
  await expect.poll(() => stored(phone)).toEqual(['Hello ']);
  nuvra._chunkBuffers.clear(); // as after a restart
  nuvra._textsWithGaps.clear();
  nuvra.selectChatContact(BOB);
  await expect.poll(() => nuvra.state.contactMessages).toHaveLength(1);
  await catchUp(phone, [first!, second!]);
  expect(await stored(phone)).toEqual(['Hello Bob']);
  await expect.poll(() => nuvra.state.contactMessages).toMatchObject([{ text: 'Hello Bob' }]);
  expect(contact(phone, BOB)).toMatchObject({ lastMessage: 'Hello Bob' });
});
