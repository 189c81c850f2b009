import { Image } from 'react-native';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { type DrawnChat, drawChat, person, text } from '../../../test/chatOnPhone';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { ChatBoxProps } from './ChatBoxProps';

let chat: DrawnChat;
afterEach(() => chat.leave());

const texts = (from: number, to: number): ChatMessage[] =>
  Array.from({ length: from - to + 1 }, (_, place) => text(from - place));
const answers = (id: string, to: string): Partial<ChatBoxProps> => ({
  messagesMetadataById: new Map([[id, { reply: to }]]),
});

test('an answer stands under what it answers, and leads there', async () => {
  const contactMessages = texts(58, 1);
  chat = await drawChat({ contactMessages, ...answers('m58', 'm20') });
  expect(chat.text()).toMatch(/Text 20\s*Text 58/);
  await chat.press('Answers: Text 20');
  expect(chat.screen.state.focusedMessageId).toBe('m20');
  const listed = (): string[] => chat.screen.state.focusedMessages!.map(({ _id }) => _id);
  expect([listed()[0], listed().at(-1)]).toEqual(['m30', 'm10']);

  await chat.change({ contactMessages: [text(59), ...contactMessages.filter(({ _id }) => _id !== 'm30')] });
  expect(chat.text()).not.toContain('Text 30');
  await chat.press('Show earlier messages');
  await chat.press('Show later messages');
  expect([listed()[0], listed().at(-1), listed().length]).toEqual(['m40', 'm1', 39]);
});

test('who has gone to an answered message still sees what comes in, and what an edited text became', async () => {
  chat = await drawChat({ contactMessages: texts(3, 1), ...answers('m3', 'm1') });
  await chat.press('Answers: Text 1');
  await chat.change({ contactMessages: [text(4), text(3), text(2), text(1, { _id: 'm1b', text: 'Edited' }), text(1)] });
  await chat.change({ contactMessages: [text(4), text(3), text(2), text(1, { _id: 'm1b', text: 'Edited' })] });
  expect(chat.text()).toMatch(/Edited.*Text 2.*Text 3.*Text 4/s);
});

test.each<[string, Partial<ChatBoxProps>, string]>([
  ['nobody has written', { contactMessages: [] }, 'No messages yet'],
  ['all was searched', { searchMessages: true, searchString: 'lunch' }, 'Nothing found'],
  [
    'only the latest were searched',
    { searchMessages: true, searchString: 'lunch', totalMessageExceeded: false },
    'Nothing found among the latest messages. Choose a year to look further back.',
  ],
  [
    'all of a kind were searched',
    { searchMessages: true, searchString: 'lunch', totalMessageExceeded: false, messagesCategoryFilter: 'text' },
    'Nothing found',
  ],
])('an empty list says why: %s', async (_, props, note) => {
  chat = await drawChat({ contactMessages: texts(2, 1), ...props });
  expect(chat.text()).toMatch(new RegExp(`${note}(?! among)`));
});

test('an answer to what a search hides stands alone', async () => {
  const contactMessages = [text(2, { text: 'Yes, lunch' }), text(1)];
  chat = await drawChat({ contactMessages, ...answers('m2', 'm1'), searchString: 'lunch' });
  expect(chat.text()).toContain('Yes, lunch');
  expect(chat.text()).not.toContain('Text 1');
});

test('in the chat of a room, each writer is named once above what they say', async () => {
  const user = { _id: 'carol@alpha.test', name: 'carol@alpha.test' };
  const contactMessages = [text(5), text(3), text(1)].map((message) => ({ ...message, user }));
  const selectedContact = person('tea', { uri: 'tea@conference.alpha.test' });
  chat = await drawChat({
    selectedContact,
    contactMessages,
    lookupContact: () => person('carol', { name: 'Carol King' }),
  });
  expect(chat.text().match(/Carol King|Text \d/g)).toEqual(['Carol King', 'Text 1', 'Text 3', 'Text 5']);
});

test('what a search has found leads to the rest of its day', async () => {
  const [clearMessageSearch, getMessages] = [vi.fn(), vi.fn(async () => [])];
  const props = { contactMessages: texts(2, 1), searchMessages: true, clearMessageSearch, getMessages };
  chat = await drawChat({ ...props, searchString: 'text' });
  await chat.press('Go to 5 Mar 2026');
  expect(clearMessageSearch).toHaveBeenCalledOnce();
  expect(chat.screen.state).toMatchObject({ dateYear: '2026', dateMonth: '2026-03', dateDay: '2026-03-05' });
  expect(getMessages).toHaveBeenCalledOnce();
});

test.each<[string, Partial<ChatBoxProps>, boolean]>([
  ['Beside what is answered, others are dark', {}, true],
  ['Who looks for something meanwhile sees it', { searchMessages: true }, false],
  ['Where what is answered is out of sight, nothing is dark', { searchString: 'Text 2' }, false],
])('%s', async (_, props, isDark) => {
  chat = await drawChat({ contactMessages: [text(2), text(1)], ...props });
  await chat.settle(() => chat.screen.replyMessage(text(1)));
  expect(getComputedStyle(chat.find('Your message')!).filter.includes('brightness')).toBe(isDark);
});

test('an earlier page is asked for once, until it is there', async () => {
  const loadEarlierMessages = vi.fn(async () => undefined);
  chat = await drawChat({ contactMessages: texts(5, 3), totalMessageExceeded: false, loadEarlierMessages });
  await chat.settle(() => chat.screen.loadEarlierMessages());
  await chat.settle(() => chat.screen.loadEarlierMessages());
  expect(loadEarlierMessages).toHaveBeenCalledOnce();
  await chat.change({ contactMessages: texts(5, 1) });
  await chat.settle(() => chat.screen.loadEarlierMessages());
  expect(loadEarlierMessages).toHaveBeenCalledTimes(2);
});

test.each([
  [
    'its quality',
    { qos: { callid: '1' }, trace: { callid: '1' } },
    'openQosSummary',
    { callid: '1', direction: 'incoming' },
  ],
  ['its trace', { qos: {}, trace: { callid: '2' } }, 'openCallTrace', { callid: '2' }],
])('the line about a call leads to %s', async (_, metadata, operation, record) => {
  const operations = { openQosSummary: vi.fn(), openCallTrace: vi.fn() };
  const line = text(1, { system: true, text: 'Outgoing call (0:12)', metadata });
  chat = await drawChat({ contactMessages: [line], ...operations });
  await chat.press('call');
  expect(operations[operation as keyof typeof operations].mock.calls).toEqual([[record]]);
});

test('only what the user wrote can be sent again', async () => {
  const reSendMessage = vi.fn(async () => undefined);
  const [mine, theirs] = [text(2, { failed: true }), text(1, { failed: true })];
  chat = await drawChat({ contactMessages: [theirs], reSendMessage });
  expect(chat.find('Resend message')).toBeNull();
  await chat.change({ contactMessages: [mine] });
  await chat.press('Resend message');
  expect(reSendMessage.mock.calls).toEqual([[mine, 'bob@alpha.test']]);
});

test('what failed in a room can not be sent again from outside: only the conference takes it', async () => {
  const selectedContact = person('tea', { uri: 'tea@conference.alpha.test' });
  chat = await drawChat({ contactMessages: [text(2, { failed: true })], selectedContact });
  expect(chat.text()).toContain('Text 2');
  expect(chat.find('Resend message')).toBeNull();
});

test('a file is fetched and stopped from its bubble', async () => {
  const downloadFile = vi.fn(async () => undefined);
  const metadata = { filename: 'report.pdf', transfer_id: 'm1', url: 'https://files.example/report.pdf.asc' };
  const file = text(1, { text: 'report.pdf', contentType: 'application/nuvra-file-transfer', metadata });
  chat = await drawChat({ contactMessages: [file], downloadFile });
  expect(chat.find('Encrypted file')).not.toBeNull();
  await chat.press('Download');
  await chat.change({ transferProgress: { m1: { stage: 'download', progress: 40 } } });
  expect(chat.text()).toContain('Downloading...40%');
  await chat.press('Cancel transfer');
  expect(downloadFile.mock.calls).toEqual([
    [metadata, true],
    [metadata, true, true],
  ]);
});

test('a caption that is taken away leaves the name of the file', async () => {
  const metadata = { filename: 'sea.jpg', transfer_id: 'm2', local_url: '/documents/sea.jpg' };
  const photo = text(2, { text: 'At the sea', contentType: 'application/nuvra-file-transfer', metadata });
  const said = (label: string): Partial<ChatBoxProps> => ({ messagesMetadataById: new Map([['m2', { label }]]) });
  chat = await drawChat({ contactMessages: [photo], ...said('At the sea') });
  await chat.change(said(''));
  await chat.change({ contactMessages: [{ ...photo, text: '' }] });
  expect(chat.text()).not.toContain('At the sea');
  await chat.settle(() => chat.screen.replyMessage(photo));
  expect(chat.text()).toMatch(/sea\.jpg.*sea\.jpg/);
});

test('a long HTML message fills the screen until the back button is pressed', async () => {
  const setFullScreen = vi.fn();
  const html = `<p>Dear Bob</p>${'<p>and so on</p>'.repeat(500)}<p>Yours, Alice</p>`;
  chat = await drawChat({ contactMessages: [text(1, { html, contentType: 'text/html' })], setFullScreen });
  expect(chat.text()).toContain('Dear Bob');
  expect(chat.text()).not.toContain('Yours, Alice');
  await chat.press('Full screen');
  expect(chat.text()).toContain('Yours, Alice');
  await chat.settle(() => chat.phone.controls.pressBack());
  expect(setFullScreen.mock.calls).toEqual([[true], [false]]);
  await expect.poll(() => chat.text()).not.toContain('Yours, Alice');
});

test.each<[string, () => Promise<void>]>([
  ['another chat is opened', () => chat.change({ selectedContact: person('carol'), contactMessages: [] })],
  ['the chat is left', () => chat.leave()],
])('a message that fills the screen gives it back when %s', async (_, meanwhile) => {
  const setFullScreen = vi.fn();
  const html = `<p>Yours, Alice</p>${'<p>and so on</p>'.repeat(50)}`;
  chat = await drawChat({ contactMessages: [text(1, { html, contentType: 'text/html' })], setFullScreen });
  await chat.press('Full screen');
  await meanwhile();
  expect(setFullScreen.mock.calls).toEqual([[true], [false]]);
  expect(chat.text()).not.toContain('Yours, Alice');
});

test('a picture at an address of a stranger’s choice loads only after a tap', async () => {
  const asked = vi.spyOn(Image, 'getSize').mockImplementation((() => undefined) as never);
  onTestFinished(() => asked.mockRestore());
  const html = '<p>Hello</p><img src="https://tracker.example/you.png">';
  const contactMessages = [text(1, { html, contentType: 'text/html' })];
  chat = await drawChat({ contactMessages, isStrangersChat: true });
  expect(asked).not.toHaveBeenCalled();
  await chat.press('Show picture from tracker.example');
  expect(asked).toHaveBeenCalledOnce();
});
