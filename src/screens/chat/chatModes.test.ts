import { expect, test } from 'vitest';
import { person } from '../../../test/chatOnPhone';
import type { ChatBoxProps } from './ChatBoxProps';
import { isReadOnly } from './chatModes';

const at = (uri: string): Partial<ChatBoxProps> => ({ selectedContact: person('bob', { uri }) });

test.each<[string, Partial<ChatBoxProps>, boolean]>([
  ['bob', {}, false],
  ['bob, before the keys are known', { keys: null }, false],
  ['bob, from a phone without the private key', { keys: { public: 'public', private: '' } }, true],
  ['bob, while his messages are searched', { searchMessages: true }, true],
  ['a number', at('+31201234567@alpha.test'), true],
  ['a local number', at('0201234567@alpha.test'), true],
  ['a user whose name is a number', at('31201234567@alpha.test'), false],
  ['a user called "+"', at('+@alpha.test'), false],
  ['a conference', at('room@videoconference.alpha.test'), true],
  ['a guest', at('someone@guest.alpha.test'), true],
  ['nobody', { selectedContact: null, chat: false }, true],
  ['an address that is being typed', { selectedContact: null }, false],
])('the chat with %s', (_, change, is) => {
  const keys = { public: 'public', private: 'private' };
  expect(isReadOnly({ chat: true, keys, searchMessages: false, selectedContact: person('bob'), ...change })).toBe(is);
});
