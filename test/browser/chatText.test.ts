import { afterEach, beforeEach, expect, test } from 'vitest';
import { type LocalServer, startServer } from '../../server';
import { openPhone } from './openPhone';

const [ALICE, BOB] = ['alice@alpha.test', 'bob@alpha.test'];

let server: LocalServer;
beforeEach(async () => {
  server = await startServer({ accounts: { [ALICE]: 'Secret1x' } });
});
afterEach(() => server.stop());

test('HTML from somebody else is read, and its links open outside; its scripts never run', async () => {
  const { app, controls, page } = await openPhone('alice', { server, width: 390, height: 844 });
  const alerts: string[] = [];
  page.on('dialog', (dialog) => {
    alerts.push(dialog.message());
    void dialog.dismiss();
  });
  await app.getByLabel('SIP address').fill('alice');
  await app.getByLabel('Password', { exact: true }).fill('Secret1x');
  await app.getByRole('button', { name: 'Sign In' }).click();
  await app.getByText('Echo test').first().waitFor();

  const content = '<a href="https://example.org/a">site</a><script>alert(1)</script> Favourite color: blue';
  await server.controls.injectMessage({ sender: BOB, receiver: ALICE, contentType: 'text/html', content });
  await app.getByText('Favourite color: blue').first().click();
  const message = app.getByRole('group', { name: `Message from ${BOB}` });
  await expect.poll(() => message.innerText()).toContain('site Favourite color: blue');
  await message.getByRole('link', { name: 'site' }).click();
  await expect.poll(async () => (await controls.view()).openedLinks).toEqual(['https://example.org/a']);
  expect(alerts).toEqual([]);
});
