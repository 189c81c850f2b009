import { expect, test } from 'vitest';
import { invitedAddress } from './inviting';
import { freeName } from './RoomFiles';

const rules = { defaultDomain: 'alpha.test', pstnRules: { replaceLeadingZero: '+31', replacePlus: '00' } };

test.each([
  ['bob', 'bob@alpha.test'],
  ['0 20 123', '003120123@alpha.test'],
  ['0020123', '0020123@alpha.test'],
  ['+3120@other.test', '003120@other.test'],
  [' ', ''],
])('%s is called as %s', (typed, address) => {
  expect(invitedAddress(typed, rules)).toBe(address);
});

test('two files of one name have two names in a room', () => {
  expect(freeName('Image.jpg', ['image.JPG', 'image (2).jpg'])).toBe('Image (3).jpg');
  expect(freeName('notes', ['notes.txt'])).toBe('notes');
});
