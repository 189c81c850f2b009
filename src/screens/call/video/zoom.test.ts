/*
 * Checks the zoom arithmetic on one wide picture: the limits of moving, the steps of the buttons,
 * the pinch, and the way from view to picture and back.
 */
import { describe, expect, test } from 'vitest';
import { clampZoom, type Measures, pinchZoom, stepZoom, toPicture, toView, whole, type Zoom } from './zoom';

/** A wide picture in an upright view: 400 by 225, with bars of 187.5 above and below. */
const wide: Measures = { view: { width: 400, height: 600 }, picture: { width: 1280, height: 720 } };
const zoomed = (scale: number, x = 0, y = 0): Zoom => ({ scale, x, y });

test('a zoomed picture moves only as far as there is more of it', () => {
  // Twice 225 is 450, less than the view's 600, so nothing is free upright. The clamp leaves -0,
  // which toEqual tells from 0.
  expect(clampZoom(zoomed(2, 999, -999), wide)).toEqual(zoomed(2, 200, -0));
  // At 3 the picture is 1200 by 675: (1200 - 400) / 2 = 400 are free sideways, (675 - 600) / 2 =
  // 37.5 upright.
  expect(clampZoom(zoomed(3, -999, 999), wide)).toEqual(zoomed(3, -400, 37.5));
  expect(clampZoom(zoomed(0.5, 50, 50), wide)).toEqual(whole);
  expect(clampZoom(zoomed(2, 999, 999), { ...wide, picture: null })).toEqual(zoomed(2, 200, 300));
});

test('the buttons go in halves, from one to five', () => {
  let zoom = whole;
  const steps = Array.from({ length: 9 }, () => (zoom = stepZoom(zoom, 0.5, wide)).scale);
  expect(steps).toEqual([1.5, 2, 2.5, 3, 3.5, 4, 4.5, 5, 5]);
  expect(stepZoom(zoomed(2.37), 0.5, wide).scale).toBe(2.87);
  expect(stepZoom(zoomed(1.5, 40), -0.5, wide)).toEqual(whole);
});

describe('fingers', () => {
  test('that pinch keep what lies between them', () => {
    const anchor = { x: 120, y: 280 };
    const before = toPicture(anchor, zoomed(2, 30, 0), wide)!;
    // The scale becomes 3 and x becomes -80 * -0.5 + 30 * 1.5 = 85, within the 400 that are free,
    // so no clamping moves the anchor.
    const after = toView(before, pinchZoom(zoomed(2, 30, 0), 1.5, anchor, wide), wide);
    expect(after.x).toBeCloseTo(120);
  });

  test.each<[Zoom, x: number, y: number, found: [number, number] | null]>([
    [whole, 100, 250, [0.25, 0.278]],
    [whole, 200, 100, null],
    [zoomed(2), 300, 350, [0.625, 0.611]],
  ])('with the zoom %j at %d, %d point at %j of the picture', (zoom, x, y, found) => {
    const point = toPicture({ x, y }, zoom, wide);
    expect(point && [Number(point.x.toFixed(3)), Number(point.y.toFixed(3))]).toEqual(found);
    if (point) expect(toView(point, zoom, wide)).toEqual({ x: expect.closeTo(x), y: expect.closeTo(y) });
  });
});
