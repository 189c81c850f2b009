import { expect, test } from 'vitest';
import { withAccount } from './holdings';
import { memoryPhone } from './memoryPhone';
import { openApp } from './openApp';

test('a new phone asks who is there', async () => {
  const { close, nuvra, text } = await openApp(memoryPhone('alice'));
  nuvra.changeRoute('/login', 'start_up');
  await expect.poll(text).toContain('Sign in');
  close();
});

test('the app is closed and opened fifty times, and nothing is left over', async () => {
  const alice = memoryPhone('alice');
  for (let start = 1; start <= 50; start += 1) {
    let held = (): string[] => [];
    const app = await openApp(alice, (phone) => {
      const account = withAccount(phone);
      held = account.held;
      return account.phone;
    });
    // Every other time the user is faster than the start.
    if (start % 2) await expect.poll(held, { interval: 5 }).toContain('events.on(Proximity)');
    expect(held()).toContain('database nuvra.db');
    app.unmount();
    await expect.poll(held, { interval: 5, message: `after start ${start}` }).toEqual([]);
  }
});
