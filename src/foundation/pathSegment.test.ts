import { expect, test } from 'vitest';
import { isPathSegment, pathSegment } from './pathSegment';

test.each(['a.txt', '..a', 'Straße 5', '...'])('"%s" stays one level of a path', (name) =>
  expect(pathSegment(name)).toBe(name),
);

test.each(['', '.', '..', 'a/b', '/', '..\\a', 'a\0', null, 5])('%j never becomes part of a path', (name) => {
  expect(isPathSegment(name)).toBe(false);
  expect(() => pathSegment(name)).toThrow('Not a name');
});
