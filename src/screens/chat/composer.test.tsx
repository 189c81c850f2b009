import { afterEach, expect, test } from 'vitest';
import { type DrawnChat, drawChat, text } from '../../../test/chatOnPhone';
import type { Draft } from '../../messaging/fields';
import type { ChatBoxProps } from './ChatBoxProps';
import type { ChatState } from './chatState';

let chat: DrawnChat;
afterEach(() => chat.leave());

const writing = (draft: Partial<Draft>): Pick<ChatBoxProps, 'drafts'> => ({
  drafts: new Map([['bob@alpha.test', { text: '', replyingTo: null, ...draft }]]),
});

const controls = [
  'Discard files',
  'Pause recording',
  'Delete voice message',
  'Emoji',
  'Take a photo or video',
  'Attach photos or videos',
  'Record a voice message',
  'Stop recording',
  'Send voice message',
  'Send',
];

test.each<[string, Partial<ChatBoxProps>, Partial<ChatState>, string[]]>([
  [
    'Nothing is written',
    {},
    {},
    ['Emoji', 'Take a photo or video', 'Attach photos or videos', 'Record a voice message'],
  ],
  ['During a call', { call: {} as never }, {}, ['Emoji', 'Take a photo or video', 'Attach photos or videos']],
  ['A text is written', writing({ text: ' ' }), {}, ['Emoji', 'Send']],
  ['A message is answered', writing({ replyingTo: text(1) }), {}, ['Emoji', 'Send']],
  ['Photos wait', {}, { sharingMessages: [text(2)] }, ['Discard files', 'Emoji', 'Send']],
  ['A memo is recorded', { isAudioRecording: true }, {}, ['Pause recording', 'Stop recording']],
  ['A memo waits', { recordingFile: 'memo.m4a' }, {}, ['Delete voice message', 'Send voice message']],
  ['The recorder is armed', { isAudioRecording: true, audioArmed: true }, {}, []],
])('%s: the bar offers what fits', async (_, props, state, offered) => {
  chat = await drawChat(props);
  await chat.settle(() => chat.screen.setState(state as ChatState));
  expect(controls.filter(chat.find)).toEqual(offered);
});

test.each<[string, Partial<ChatBoxProps>]>([
  ['a voice memo is recorded', { isAudioRecording: true }],
  ['messages are searched', { searchMessages: true }],
])('while %s, nothing is written with emojis', async (_, props) => {
  chat = await drawChat();
  await chat.press('Emoji');
  await chat.change(props);
  expect(chat.find('smileys')).toBeNull();
});

test('what is answered shows its text as soon as it is opened', async () => {
  chat = await drawChat({ contactMessages: [text(1, { text: '' })] });
  await chat.settle(() => chat.screen.replyMessage(text(1, { text: '' })));
  await chat.change({ contactMessages: [text(1, { text: 'Lunch?' })] });
  expect(chat.text()).toMatch(/Lunch\?.*Lunch\?/);
});

test('a phone without its key says why nothing can be written', async () => {
  chat = await drawChat({ keys: { public: 'public', private: '' } });
  expect(chat.text()).toContain('Cannot send messages');
  expect(chat.find('Message')).toBeNull();
});
