import { afterEach, beforeEach, expect, test } from 'vitest';
import { type LocalServer, startServer } from '../../server';
import { openPhone } from './openPhone';

let server: LocalServer;
beforeEach(async () => {
  server = await startServer({ accounts: { 'alice@alpha.test': 'Secret1x' } });
});
afterEach(() => server.stop());

test('who signs in with the form is at home, and after a reload without the form', async () => {
  const { app, reload } = await openPhone('alice', { server });
  await app.getByLabel('SIP address').fill('alice');
  await app.getByLabel('Password', { exact: true }).fill('Secret1x');
  await app.getByRole('button', { name: 'Sign In' }).click();
  const firstContact = app.getByText('Echo test').first();
  await firstContact.waitFor();
  await reload();
  await firstContact.waitFor();
  expect(await app.getByText('Sign in to continue').count()).toBe(0);
});
