import { afterEach, expect, test, vi } from 'vitest';
import { drawOnPhone } from '../../test/drawOnPhone';
import { ConnectingClock } from './ConnectingClock';

afterEach(() => void vi.useRealTimers());

test('the clock goes on while the phone is turned, and counts from the start of the call', async () => {
  const screen = await drawOnPhone(null);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  const draw = (held: string, awaitsStart: boolean): Promise<void> =>
    screen.draw(
      <ConnectingClock
        key={held}
        awaitsStart={awaitsStart}
        hasCall={!awaitsStart}
        isFrozen={false}
        isRinging={false}
      />,
    );
  const pass = (ms: number): Promise<void> => screen.settle(() => vi.advanceTimersByTimeAsync(ms));
  await draw('upright', true);
  await pass(1000);
  await draw('on its side', true);
  await pass(1000);
  expect(screen.text()).toBe('');
  await draw('on its side', false);
  expect(screen.text()).toBe('Calling…00:00');
  await pass(2000);
  await draw('upright', false);
  expect(screen.text()).toBe('Calling…00:02');
  vi.useRealTimers();
  await screen.leave();
});
