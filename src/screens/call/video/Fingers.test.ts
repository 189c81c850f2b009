import { expect, test } from 'vitest';
import { type Finger, Fingers } from './Fingers';
import { type Measures, whole, type Zoom } from './zoom';

const measures: Measures = { view: { width: 400, height: 600 }, picture: null };
const at = (id: string, x: number, y: number): Finger => ({ id, x, y });

/** Each step says where all fingers are. */
function play(steps: Finger[][], zoom: Zoom = whole): { zoom: Zoom; isTap: boolean } {
  const [first, ...others] = steps as [[Finger], ...Finger[][]];
  const fingers = new Fingers(first, zoom);
  for (const step of others) zoom = fingers.follow(step, zoom, measures);
  return { zoom, isTap: fingers.tapped !== null };
}

test('a finger may slip a little while it taps; two never tap', () => {
  expect(play([[at('1', 50, 50)], [at('1', 60, 40)]]).isTap).toBe(true);
  expect(play([[at('1', 50, 50)], [at('1', 61, 50)]]).isTap).toBe(false);
  expect(play([[at('1', 50, 50)], [at('1', 50, 50), at('2', 90, 50)], [at('1', 50, 50)]]).isTap).toBe(false);
});

test('one finger moves a picture that is zoomed in, and no other', () => {
  const steps = [[at('1', 50, 50)], [at('1', 80, 70)]];
  expect(play(steps).zoom).toEqual(whole);
  expect(play(steps, { scale: 2, x: 0, y: 0 }).zoom).toEqual({ scale: 2, x: 30, y: 20 });
});

test('a second finger goes on from where the first has moved the picture', () => {
  const { zoom } = play(
    [
      [at('1', 100, 300)],
      [at('1', 150, 300)],
      [at('1', 150, 300), at('2', 250, 300)],
      [at('1', 150, 300), at('2', 250, 300)],
    ],
    { scale: 2, x: 0, y: 0 },
  );
  expect(zoom).toEqual({ scale: 2, x: 50, y: 0 });
});
