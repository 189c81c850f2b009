import { expect, test } from 'vitest';
import { sketchRoom } from './layoutSketch';
import { shortLabel } from './rosterLog';

const room = { view: 'video', isLandscape: false, self: 'me*', others: [], pinned: [], isSelfShown: true } as const;

test('two others stand below each other, and the own picture floats', () =>
  expect(sketchRoom({ ...room, others: ['ann', 'a-name-of-22-characters'] })).toEqual([
    'layout — VIDEO view, portrait, visible=2, pinned=0',
    '+------------------------+',
    '| ann                    |',
    '+------------------------+',
    '| a-name-of-22-characte~ |',
    '+------------------------+',
    '(self in floating PIP: me*)',
  ]));

test('five others leave one at the side', () =>
  expect(sketchRoom({ ...room, others: ['a', 'b', 'c', 'd', 'e'] }).at(-1)).toBe(
    '(side-strip thumbnails: 1 more remotes)',
  ));

test('long names are cut', () =>
  expect(shortLabel('abcdefghijklmnopqrstuvwxy@a.test', true)).toBe('abcdefghijklmnopqrs~*'));
