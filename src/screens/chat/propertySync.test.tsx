import { afterEach, expect, test, vi } from 'vitest';
import { type DrawnChat, drawChat, person, text } from '../../../test/chatOnPhone';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { DayCount } from '../../messaging/conversation/dayCountsAndPins';
import type { Draft } from '../../messaging/fields';
import type { ChatBoxProps } from './ChatBoxProps';

let chat: DrawnChat;
afterEach(() => chat.leave());

const bob = person('bob');
const carol = person('carol');
const texts = [text(3), text(2), text(1)];
const files = [text(5, { metadata: { filename: 'a.pdf' } })];

test('the first messages of a chat are seen, and so confirmed as read', async () => {
  const confirmRead = vi.fn(async () => undefined);
  chat = await drawChat({ confirmRead });
  expect(confirmRead).not.toHaveBeenCalled();
  await chat.change({ contactMessages: texts });
  expect(chat.text()).toMatch(/Text 1.*Text 2.*Text 3/);
  await chat.change({ contactMessages: [text(4), ...texts] });
  expect(confirmRead.mock.calls).toEqual([['bob@alpha.test', 'initial_load']]);
});

test('a reply brings another record of the same contact, and what is being written stays', async () => {
  chat = await drawChat({ contactMessages: texts });
  await chat.settle(() => {
    chat.screen._write({ text: 'Half a sen', replyingTo: texts[0]! });
    chat.screen.setState({ focusedMessages: texts });
  });
  await chat.change({ selectedContact: { ...bob, lastMessage: 'Yes' } });
  expect(chat.screen.state).toMatchObject({ text: 'Half a sen', replyingTo: texts[0], focusedMessages: texts });
});

test('what was written for one person does not go to another', async () => {
  const [confirmRead, contactStopShare] = [vi.fn(async () => undefined), vi.fn()];
  chat = await drawChat({ contactMessages: texts, confirmRead, contactStopShare });
  const sharingMessages = [text(9)];
  await chat.settle(() => {
    chat.screen._write({ text: 'Dear Bob', replyingTo: texts[0]! });
    chat.screen.setState({ sharingMessages });
  });
  await chat.change({ selectedContact: carol });
  expect(chat.text()).not.toContain('Text 1');
  expect(confirmRead.mock.calls).toEqual([['bob@alpha.test', 'initial_load']]);
  expect(chat.screen.state).toMatchObject({ text: '', replyingTo: null, sharingMessages: [], sharingAssets: [] });
  expect(contactStopShare).toHaveBeenCalledOnce();
  await chat.change({ contactMessages: files });
  expect(chat.text()).toContain('Text 5');
  expect(confirmRead).toHaveBeenLastCalledWith('carol@alpha.test', 'initial_load');
});

test('an edit that a call interrupts goes on after it', async () => {
  chat = await drawChat({ call: {} as never });
  await chat.settle(() => chat.screen.setState({ message: text(2, { image: 'sea.png' }) }));
  await chat.type('Caption', 'At the sea');
  await chat.change({ selectedContact: carol });
  expect(chat.find('Caption')).toBeNull();
  await chat.change({ selectedContact: bob });
  expect(chat.find('Caption')).toHaveProperty('value', 'At the sea');
});

test.each([
  ['the menu of a message', []],
  ['the question whether to delete it', ['More actions', 'Delete']],
  ['its text, to be edited', ['More actions', 'Edit']],
  ['the emojis to react with', ['Pick another emoji']],
])("another person's chat closes %s", async (_, presses) => {
  chat = await drawChat({ contactMessages: texts });
  for (const name of ['Your message', ...presses]) await chat.press(name);
  await chat.change({ selectedContact: carol, contactMessages: [] });
  expect(chat.screen.state).toMatchObject({
    messageMenu: null,
    deletion: null,
    message: null,
    emojiPickerVisible: false,
  });
  await chat.press('Emoji');
  await chat.press('🤖');
  expect(chat.screen.state.text).toBe('🤖');
});

test.each<[string, Partial<ChatBoxProps>]>([
  ['another category', { messagesCategoryFilter: 'text' }],
  ['the pinned messages', { pinned: true }],
  ['a word', { searchString: 'Text 3' }],
])('who has gone to an answered message and then looks for %s finds it', async (_, wanted) => {
  const contactMessages = Array.from({ length: 30 }, (_one, place) => text(30 - place, { pinned: place === 0 }));
  chat = await drawChat({ contactMessages });
  await chat.settle(() => chat.screen.goToMessage('m12'));
  expect(chat.text()).not.toContain('Text 30');
  await chat.change(wanted);
  expect(chat.text()).toContain('Text 30');
});

test('what is answered may go meanwhile: the answer stays, and the others are not left in the dark', async () => {
  const drafts = new Map<string, Draft>();
  chat = await drawChat({ contactMessages: texts, drafts });
  await chat.settle(() => chat.screen._write({ text: 'Yes', replyingTo: texts[1]! }));
  await chat.change({ contactMessages: [] }); // as while a second call makes its way
  expect(chat.screen.state.replyingTo).toBe(texts[1]);
  drafts.set(bob.uri, { text: 'Yes', replyingTo: null });
  await chat.change({ contactMessages: [texts[0]!, texts[2]!] });
  expect(chat.screen.state).toMatchObject({ text: 'Yes', replyingTo: null });
});

test('nobody is seen typing any more once they have stopped', async () => {
  chat = await drawChat({ contactMessages: texts });
  await chat.change({ isTyping: true });
  expect(chat.find('Typing')).not.toBeNull();
  await chat.change({ isTyping: false });
  expect(chat.find('Typing')).toBeNull();
});

interface SlowRoot {
  asked: { filter: unknown; answer(messages: ChatMessage[]): Promise<void> }[];
  getMessages: ChatBoxProps['getMessages'];
}

/** Answers questions for other messages when the test says so, as the root does: the properties come first. */
function slowRoot(): SlowRoot {
  const asked: SlowRoot['asked'] = [];
  const getMessages = (_: unknown, filter: unknown): Promise<ChatMessage[]> =>
    new Promise((resolve) => {
      const answer = async (contactMessages: ChatMessage[]): Promise<void> => {
        await chat.change({ contactMessages });
        await chat.settle(() => resolve(contactMessages));
      };
      asked.push({ filter, answer });
    });
  return { asked, getMessages };
}

test('another category is read anew, and of two the last one counts', async () => {
  const { asked, getMessages } = slowRoot();
  chat = await drawChat({ contactMessages: texts, getMessages });
  await chat.change({ messagesCategoryFilter: 'audio' });
  await chat.change({ messagesCategoryFilter: 'other' });
  expect(asked.map(({ filter }) => filter)).toEqual([
    { category: 'audio', pinned: false },
    { category: 'other', pinned: false },
  ]);
  await asked[0]!.answer([text(7)]);
  expect(chat.text()).not.toMatch(/Text \d/);
  await asked[1]!.answer(files);
  expect(chat.text()).toContain('Text 5');
});

test('a selected day is read from the whole history, and the newest messages are back when the search closes', async () => {
  const { asked, getMessages } = slowRoot();
  const getContactDateIndex = async (): Promise<DayCount[]> => [{ day_id: '2024-03-05', count: 1 }];
  const old = { ...text(1), text: 'Long ago', createdAt: new Date(2024, 2, 5) };
  chat = await drawChat({ contactMessages: texts, getMessages, getContactDateIndex, searchMessages: true });
  for (const pill of ['2024 (1)', 'Mar 2024 (1)', '5 Mar (1)']) {
    await chat.press(pill);
    await asked.at(-1)!.answer([old]);
  }
  expect(asked.at(-1)!.filter).toMatchObject({
    dateFrom: new Date(2024, 2, 5).getTime() / 1000,
    dateTo: new Date(2024, 2, 6).getTime() / 1000 - 1,
  });
  expect(chat.text()).toContain('Long ago');
  await chat.settle(() => chat.screen.replyMessage(old));
  await chat.change({ searchMessages: false });
  expect(asked.at(-1)!.filter).toEqual({ category: null, pinned: false });
  await asked.at(-1)!.answer(texts);
  expect(chat.text()).toContain('Text 3');
  expect(chat.screen.state.replyingTo).toBe(old);
});

test('the days are counted again when a message has come or gone', async () => {
  let count = 3;
  const getContactDateIndex = async (): Promise<DayCount[]> => [{ day_id: '2026-03-05', count }];
  chat = await drawChat({ contactMessages: texts, getContactDateIndex, searchMessages: true });
  await chat.waitFor('2026 (3)');
  await chat.change({ contactMessages: texts.slice(1) });
  count = 2; // the phone deletes what is gone from the screen
  await chat.waitFor('2026 (2)');
});

test('from a gallery to the day of a picture, and the next category is read as always', async () => {
  const { asked, getMessages } = slowRoot();
  const clearMessageCategoryFilter = (): void => void chat.change({ messagesCategoryFilter: null });
  chat = await drawChat({
    contactMessages: files,
    getMessages,
    clearMessageCategoryFilter,
    messagesCategoryFilter: 'image',
  });
  await chat.settle(() => chat.screen._goToChatOnDayOfItem(files[0]!));
  expect(chat.screen.state.dateDay).toBe('2026-03-05');
  await asked[0]!.answer(texts);
  await chat.change({ messagesCategoryFilter: 'text' });
  expect(asked[1]!.filter).toEqual({ category: 'text', pinned: false });
  expect(chat.screen.state.dateDay).toBeNull();
});
