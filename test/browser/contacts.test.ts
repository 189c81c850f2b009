import type { FrameLocator } from 'playwright';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type LocalServer, startServer } from '../../server';
import { openPhone } from './openPhone';

let server: LocalServer;
beforeEach(async () => {
  server = await startServer({ accounts: { 'alice@alpha.test': 'Secret1x' } });
});
afterEach(() => server.stop());

async function signIn(app: FrameLocator, password: string): Promise<void> {
  await app.getByLabel('SIP address').fill('alice');
  await app.getByLabel('Password', { exact: true }).fill(password);
  await app.getByRole('button', { name: 'Sign In' }).click();
}

async function choose(app: FrameLocator, ...entries: string[]): Promise<void> {
  await app.getByRole('button', { name: 'Menu', exact: true }).click();
  for (const name of entries) await app.getByRole('menuitem', { name }).click();
}

test('a number is added as people write it, and found as they dial it at home', async () => {
  const { app, controls } = await openPhone('alice', { server, width: 390, height: 844 });
  await controls.setPermission('contacts', 'blocked');
  await signIn(app, 'Secret1x');
  await choose(app, 'Add contact...');
  const address = app.getByLabel('Enter SIP address');
  await address.fill('+31 (20) 765-43-21');
  expect(await address.inputValue()).toBe('+31207654321');
  await app.getByRole('button', { name: 'Save' }).click();
  const dentist = app.getByRole('button', { name: '+31207654321' });
  await dentist.getByText('21', { exact: true }).waitFor();

  await choose(app, 'Settings...', 'Preferences...');
  await app.getByRole('button', { name: 'Expand advanced settings' }).click();
  await app.getByLabel('Replace 0 with').fill('00-31');
  await app.getByRole('button', { name: 'Close', exact: true }).last().click();
  await app.getByRole('searchbox').fill('020765');
  await dentist.waitFor();
  await app.getByRole('searchbox').fill('021765');
  await dentist.waitFor({ state: 'detached' });
});

test('after a new password, only that one signs in', async () => {
  const { app } = await openPhone('alice', { server });
  await signIn(app, 'Secret1x');
  await choose(app, 'Settings...', 'My account...');
  await app.getByRole('button', { name: 'Change password' }).click();
  const password = app.getByLabel('New password');
  await password.fill('abc');
  await app.getByRole('button', { name: 'Save' }).click();
  await app.getByText('Password must be at least 6 characters').waitFor();
  await password.fill('Secret9');
  await app.getByRole('button', { name: 'Save' }).click();
  await app.getByText('Password successfully changed').first().waitFor();
  await password.waitFor({ state: 'detached' });

  const tablet = await openPhone('tablet', { server });
  await signIn(tablet.app, 'Secret1x');
  await tablet.app.getByText('Wrong account or password').waitFor();
  await signIn(tablet.app, 'Secret9');
  await tablet.app.getByText('Echo test').first().waitFor();
});
