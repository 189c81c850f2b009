import { expect, test } from 'vitest';
import { roomNumber, roomOfTwo } from './conferenceRoom';

test('two people meet in the same room, whoever calls', () => {
  expect(roomOfTwo('Alpha@home.test', 'beta@home.test')).toBe(roomOfTwo('BETA@home.test', 'alpha@home.test'));
  expect(roomOfTwo('', '@home.test')).toBe(roomNumber('me|peer'));
});

test('other devices compute the same number', () => {
  expect(roomNumber('abc')).toBe('193485963');
});
