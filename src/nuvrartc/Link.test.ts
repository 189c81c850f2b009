import { expect, test } from 'vitest';
import { isFinal, NoAnswer } from './Link';

test.each([
  [new NoAnswer('Connection lost'), false],
  [new Error('500 Server error'), false],
  [new Error('401 Not registered'), false],
  [new Error('429 Too many'), false],
  [new Error('The database is locked'), false],
  [new Error('403 Forbidden'), true],
  [new Error('4000 entries are too many'), false],
  [new Error('501 Unknown request'), true],
  [0, false],
  [503, false],
  [401, false],
  [404, true],
  [413, true],
])('whether "%s" would only come again: %s', (refusal, expected) => expect(isFinal(refusal)).toBe(expected));
