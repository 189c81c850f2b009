import { expect, test, vi } from 'vitest';
import { drawOnPhone } from '../../../test/drawOnPhone';
import { PointerGuideOverlay } from './PointerGuideOverlay';

test('a marker goes by itself, and a new point gives it its whole time again', async () => {
  const done = vi.fn();
  const at = (id: number): React.ReactElement => <PointerGuideOverlay point={{ x: 0.5, y: 0.5, id }} onDone={done} />;
  const screen = await drawOnPhone(at(1));
  const since = Date.now();
  await screen.settle(() => new Promise((later) => setTimeout(later, 500)));
  await screen.draw(at(2));
  await screen.draw(at(2));
  await expect.poll(() => done.mock.calls.length).toBe(1);
  expect(Date.now() - since).toBeGreaterThan(1400);
  await screen.leave();
});
