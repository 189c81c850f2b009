import { expect, test } from 'vitest';
import { memoryPhone } from './memoryPhone';
import { openApp } from './openApp';

test('a new phone starts the app', async () => {
  const app = await openApp(memoryPhone('alice'));
  expect(app.nuvra.state.defaultDomain).toBe('alpha.test');
  app.close();
});
