import { expect, test } from 'vitest';
import { tileSize } from './tileGrid';

test.each([
  [1, [378, 632]],
  [2, [378, 313]],
  [4, [186, 313]],
  [20, [96, 96]],
])('%s people on a phone get tiles of at least a thumb', (count, [width, height]) => {
  const size = tileSize(count, { width: 378, height: 632 });
  expect(size.width).toBeGreaterThanOrEqual(width!);
  expect(size.height).toBeGreaterThanOrEqual(height!);
});
