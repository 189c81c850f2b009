import { expect, test } from 'vitest';
import { PASSWORD } from '../kit/people';
import { choose, isAtHome, signIn } from './atThePhone';
import { openTown } from './openTown';

test('a number is added as people write it, and found as they dial it at home', async () => {
  const { app } = await (await openTown()).signIn('alice');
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
  const town = await openTown();
  const { app } = await town.signIn('alice');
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

  const tablet = await town.newPhone('tablet');
  await signIn(tablet.app, 'alice', PASSWORD);
  await tablet.app.getByText('Wrong account or password').waitFor();
  await signIn(tablet.app, 'alice', 'Secret9');
  await isAtHome(tablet.app, 'alice');
});
