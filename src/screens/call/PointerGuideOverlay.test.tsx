import { afterEach, expect, test, vi } from 'vitest';
import { drawOnPhone } from '../../../test/drawOnPhone';
import { PointerGuideOverlay } from './PointerGuideOverlay';

afterEach(() => void vi.useRealTimers());

test('a marker goes by itself, and a new point gives it its whole time again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const done = vi.fn();
  const at = (id: number): React.ReactElement => <PointerGuideOverlay point={{ x: 0.5, y: 0.5, id }} onDone={done} />;
  const screen = await drawOnPhone(at(1));
  await screen.settle(() => vi.advanceTimersByTime(500));
  await screen.draw(at(2));
  await screen.draw(at(2));
  await screen.settle(() => vi.advanceTimersByTime(900));
  expect(done).not.toHaveBeenCalled();
  await screen.settle(() => vi.advanceTimersByTime(100));
  expect(done).toHaveBeenCalledOnce();
  await screen.leave();
});
