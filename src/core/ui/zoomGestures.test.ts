import { expect, test } from 'vitest';
import { atRest, held, type Place, whereLetGo } from './zoomGestures';

const screen = { width: 400, height: 800 };

test.each<[string, Place, Place, ReturnType<typeof whereLetGo>]>([
  ['a touch', { scale: 1, x: 3, y: 2 }, atRest, 'tap'],
  ['a touch on an enlarged picture', { scale: 2, x: 50, y: 0 }, { scale: 2, x: 48, y: 0 }, 'tap'],
  ['a swipe to the left', { scale: 1, x: -120, y: 20 }, atRest, 'next'],
  ['a swipe to the right', { scale: 1, x: 120, y: 20 }, atRest, 'previous'],
  ['a swipe down', { scale: 1, x: 20, y: 200 }, atRest, 'close'],
  ['a swipe that is broken off', { scale: 1, x: 40, y: 0 }, atRest, atRest],
  [
    'an enlarged picture beyond its edge',
    { scale: 2, x: 900, y: 0 },
    { scale: 2, x: 0, y: 0 },
    { scale: 2, x: 200, y: 0 },
  ],
  ['two fingers that only enlarged', { scale: 2, x: 0, y: 0 }, atRest, { scale: 2, x: 0, y: 0 }],
])('%s', (_, place, from, meant) => expect(whereLetGo(place, from, screen)).toEqual(meant));

test('two fingers enlarge a picture and carry it along', () => {
  const hold = {
    place: atRest,
    touches: [
      { x: 100, y: 100 },
      { x: 200, y: 100 },
    ],
  };
  expect(
    held(hold, [
      { x: 60, y: 110 },
      { x: 260, y: 110 },
    ]),
  ).toEqual({ scale: 2, x: 10, y: 10 });
});
