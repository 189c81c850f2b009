import { expect, test } from 'vitest';
import { deleteForeverQuestion, deletePermanentlyQuestion, mergeQuestion } from './confirmations';

test.each<[number, number | null, string]>([
  [1, null, 'Permanently delete 1 contact? This also removes it from the server.'],
  [1, 0, 'Permanently delete 1 contact? This also removes it from the server. No messages are stored for it.'],
  [
    2,
    1,
    'Permanently delete 2 contacts? This also removes them from the server. 1 message will be deleted with them, on this device and on your other devices.',
  ],
])('deleting %s with %s messages', (contacts, messages, question) => {
  expect(deletePermanentlyQuestion(contacts, messages).message).toBe(question);
});

test('one and several are told apart, and who is kept has a name', () => {
  expect(deleteForeverQuestion(1).message).toMatch(/1 contact from.*once deleted it cannot/s);
  expect(deleteForeverQuestion(3).message).toMatch(/3 contacts from.*once deleted they cannot/s);
  expect(mergeQuestion(2, '').message).toContain('combined into:\nthe highlighted contact\n');
});
