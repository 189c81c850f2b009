import { expect, test } from 'vitest';
import type { Line } from './Line';
import { type Device, Switchboard } from './Switchboard';

test('a device that was lost, back and lost again has the whole time once more', () => {
  const timers: (() => void)[] = [];
  const gone: Device[] = [];
  const switchboard = new Switchboard({ later: (_ms, run) => void timers.push(run) });
  switchboard.whenGone((device) => gone.push(device));
  const [, second] = [1, 2].map((): Device => {
    const line = { devices: new Map() } as unknown as Line;
    const device = { account: 'alice@alpha.test', id: 'phone', displayName: 'Alice', line };
    switchboard.connect(device);
    switchboard.disconnect(device);
    return device;
  });
  timers[0]!();
  expect(gone).toEqual([]);
  timers[1]!();
  expect(gone).toEqual([second]);
});
