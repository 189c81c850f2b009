import { afterEach, expect, test, vi } from 'vitest';
import { type DrawnChat, drawChat, person, text } from '../../../test/chatOnPhone';
import type { ChatMessage } from '../../foundation/chatMessage';
import { FILE } from '../../foundation/contentTypes';
import type { ChatBoxProps } from './ChatBoxProps';

let chat: DrawnChat;
afterEach(() => chat.leave());

const question = { ...text(1), text: 'Lunch at 12?', user: { name: 'Bob' } };

interface Happened {
  id: string;
  messageId: string;
}

/** Notes what the phone was asked to do, in order. */
function engine({
  isKept = true,
} = {}): { happened: Partial<Happened>[] } & Pick<ChatBoxProps, 'sendMessage' | 'deleteMessage'> {
  const happened: object[] = [];
  return {
    happened,
    async sendMessage(address, message, contentType = 'text/plain') {
      const { _id: id, createdAt, metadata, text: words } = message;
      const { action, messageId, value } = metadata;
      happened.push(action ? { action, messageId, value, address } : { id, words, createdAt, address, contentType });
      return isKept;
    },
    deleteMessage: async (...deleted) => void happened.push({ deleted }),
  };
}

async function write(words: string): Promise<void> {
  await chat.type('Message', words);
  await chat.press('Send');
}

test('an answer follows the note which message it answers, and shows before the phone has stored it', async () => {
  const { happened, ...root } = engine();
  chat = await drawChat({ contactMessages: [question], ...root });
  await chat.settle(() => chat.screen.replyMessage(question));
  await write(' Yes ');
  const [note, answer] = happened;
  expect(note).toMatchObject({ action: 'reply', messageId: answer!.id, value: 'm1', address: 'bob@alpha.test' });
  expect(answer).toMatchObject({ words: 'Yes', contentType: 'text/plain' });
  expect(chat.screen.state).toMatchObject({ text: '', replyingTo: null });
});

test('what is being written stays when its writer reacts to a message, or answers none after all', async () => {
  const { happened, ...root } = engine();
  chat = await drawChat({ contactMessages: [question], ...root });
  await chat.settle(() => chat.screen.replyMessage(question));
  await chat.type('Message', 'A long answer');
  await chat.settle(() => chat.screen.quickReact(text(2), '👍'));
  expect(happened).toMatchObject([{ action: 'reply', value: 'm2' }, { words: '👍' }]);
  expect(chat.screen.state).toMatchObject({ text: 'A long answer', replyingTo: question });
  await chat.press('Cancel reply');
  expect(chat.screen.state).toMatchObject({ text: 'A long answer', replyingTo: null });
});

test('a text shows at once, and is written again when the phone can not keep it', async () => {
  const answers: ((isKept: boolean) => void)[] = [];
  const sendMessage = (): Promise<boolean> => new Promise((answer) => answers.push(answer));
  chat = await drawChat({ contactMessages: [question], sendMessage });
  await write('Yes');
  expect(chat.text()).toMatch(/Lunch at 12\?.*Yes/);
  await chat.type('Message', 'And then?');
  await chat.settle(() => answers[0]!(false));
  expect(chat.screen.state).toMatchObject({ text: 'Yes\nAnd then?', justSent: [] });
});

test('a text that the phone can not keep waits in its own chat, whatever is on the screen by then', async () => {
  const answers: ((isKept: boolean) => void)[] = [];
  const sendMessage = (): Promise<boolean> => new Promise((answer) => answers.push(answer));
  chat = await drawChat({ sendMessage });
  await write('Yes');
  await chat.change({ selectedContact: person('carol') });
  await chat.type('Message', 'Hi');
  await chat.settle(() => answers[0]!(false));
  expect(chat.screen.state.text).toBe('Hi');
  await chat.change({ selectedContact: person('bob') });
  expect(chat.screen.state.text).toBe('Yes');
});

test('blanks are no message', async () => {
  const { happened, ...root } = engine();
  chat = await drawChat(root);
  await write(' \n ');
  expect(happened).toEqual([]);
});

test('a reaction is a text that answers, from the strip of the menu or from the picker', async () => {
  const { happened, ...root } = engine();
  chat = await drawChat({ contactMessages: [question], ...root });
  await chat.press('Message from Bob');
  await chat.press('React with 👍');
  await chat.press('Message from Bob');
  await chat.press('Pick another emoji');
  await chat.press('🤖');
  expect(happened).toMatchObject([{ value: 'm1' }, { words: '👍' }, { value: 'm1' }, { words: '🤖' }]);
  expect(chat.find('smileys')).toBeNull();

  await chat.press('Emoji');
  for (const emoji of ['😀', '🤖']) await chat.press(emoji);
  expect(chat.screen.state).toMatchObject({ text: '😀🤖', emojiPickerVisible: true });
  expect(happened).toHaveLength(4);
});

test('an edited text takes the place of the old one, and stays an answer', async () => {
  const { happened, ...root } = engine();
  const old = { ...text(2), text: 'Helo' };
  const messagesMetadataById = new Map([['m2', { reply: 'm1' }]]);
  chat = await drawChat({ contactMessages: [old, question], ...root, messagesMetadataById });
  await chat.settle(() => chat.screen.sendEditedMessage(old, 'Hello'));
  const [note, edited, deletion] = happened;
  expect(note).toMatchObject({ action: 'reply', messageId: edited!.id, value: 'm1' });
  expect(edited).toMatchObject({ words: 'Hello', createdAt: old.createdAt });
  expect(deletion).toEqual({ deleted: ['m2', 'bob@alpha.test', true, false, 'user:edit-resend'] });
});

test('an edited text stays pinned', async () => {
  const pinMessage = vi.fn(async () => undefined);
  const { happened, ...root } = engine();
  chat = await drawChat({ ...root, pinMessage });
  await chat.settle(() => chat.screen.sendEditedMessage(text(2, { pinned: true }), 'Hello'));
  expect(pinMessage.mock.calls).toEqual([[happened[0]!.id]]);
});

test('what can not be edited stays as it is', async () => {
  const { happened, ...root } = engine({ isKept: false });
  chat = await drawChat({ contactMessages: [question], ...root });
  await chat.settle(() => chat.screen.sendEditedMessage(question, 'Dinner?'));
  await chat.settle(() => chat.screen.sendEditedMessage(question, ' '));
  expect(happened).toMatchObject([{ words: 'Dinner?' }]);
});

test('a caption goes to the picture, or to those that are selected in a burst', async () => {
  const { happened, ...root } = engine();
  const photo = (number: number): ChatMessage => ({ ...text(number), contentType: FILE, image: 'data:,' });
  const burst = [photo(6), photo(4), photo(2)];
  chat = await drawChat({ contactMessages: burst, ...root });
  await chat.settle(() => chat.screen.sendEditedMessage(photo(2), 'Sea'));
  await chat.press('Select picture 2');
  await chat.press('Select picture 3');
  await chat.settle(() => chat.screen.sendEditedMessage(photo(2), 'Sky'));
  expect(happened).toMatchObject([
    { action: 'label', messageId: 'm2', value: 'Sea' },
    { action: 'label', messageId: 'm4', value: 'Sky' },
    { action: 'label', messageId: 'm6', value: 'Sky' },
  ]);
});

test('a picture that is turned is turned on the other side, once', async () => {
  const { happened, ...root } = engine();
  const metadata = { receiver: { uri: 'bob@work.test' } };
  chat = await drawChat({ contactMessages: [{ ...text(2), rotation: 90, metadata }], ...root });
  for (const degrees of [90, 180]) chat.screen.saveRotation('m2', degrees);
  expect(happened).toMatchObject([{ action: 'rotation', messageId: 'm2', value: 180, address: 'bob@work.test' }]);
});

test('who edits what somebody else wrote sends a message of their own, and the other one stays', async () => {
  const { happened, ...root } = engine();
  chat = await drawChat({ contactMessages: [question], ...root });
  await chat.settle(() => chat.screen.sendEditedMessage(question, 'Lunch at 1?'));
  expect(happened).toEqual([expect.objectContaining({ words: 'Lunch at 1?', address: 'bob@alpha.test' })]);
  expect(happened[0]).not.toMatchObject({ createdAt: question.createdAt });
});
