import { expect, test } from 'vitest';
import { PASSWORD } from '../kit/people';
import { choose, isAtHome, signIn } from './atThePhone';
import { openTown } from './openTown';

test('who signs in with the form is at home, and after a reload without the form', async () => {
  const { app, reload } = await (await openTown()).signIn('alice');
  await reload();
  await isAtHome(app, 'alice');
  expect(await app.getByText('Sign in to continue').count()).toBe(0);
});

test('another server can be looked at before one signs in at the own one', async () => {
  const { app } = await (await openTown()).newPhone('alice');
  await app.getByRole('link', { name: 'Choose another Nuvra server?' }).click();
  const domain = app.getByRole('textbox', { name: 'Nuvra server' });
  await domain.fill('nowhere.test');
  await app.getByRole('button', { name: 'Check domain' }).click();
  await app.getByText('No DNS TXT record').waitFor();
  await domain.fill('beta.test');
  await app.getByRole('button', { name: 'Check domain' }).click();
  await app.getByRole('button', { name: 'Use domain' }).waitFor();
  await app.getByRole('link', { name: 'Back to current Nuvra server' }).click();
  await signIn(app, 'alice', PASSWORD);
  await isAtHome(app, 'alice');
});

test('a new user chooses a name that is free, and is at home', async () => {
  const { app } = await (await openTown()).newPhone('alice');
  await app.getByRole('button', { name: 'Sign Up' }).click();
  const form = app.getByRole('dialog');
  const name = form.getByLabel('Username');
  await name.fill('Alice');
  await form.getByLabel('Email for password recovery').fill('bob@mail.test');
  await form.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await form.getByLabel('Confirm password').fill(PASSWORD);
  await form.getByRole('button', { name: 'Sign Up' }).click();
  await form.getByText('Username is taken. Choose another one!').waitFor();
  await name.fill('Bob.Smith!');
  expect(await name.inputValue()).toBe('bob.smith');
  await form.getByRole('button', { name: 'Sign Up' }).click();
  await isAtHome(app, 'bob.smith');
});

test('two accounts take turns on one phone, each with its own look', async () => {
  const { app, reload } = await (await openTown()).signIn('bob');
  const theme = async (): Promise<string[]> => {
    await choose(app, 'Settings...', 'Preferences...');
    const chosen = await app
      .getByRole('radio', { checked: true })
      .evaluateAll((all) => all.map((one) => one.ariaLabel!));
    await app.getByRole('button', { name: 'Close', exact: true }).last().click();
    return chosen;
  };
  await choose(app, 'Sign out');
  await app.getByRole('button', { name: 'Sign out' }).click();
  await signIn(app, 'alice', PASSWORD);
  await isAtHome(app, 'alice');
  await choose(app, 'Settings...', 'Preferences...');
  await app.getByRole('radio', { name: 'Night' }).click();
  await app.getByRole('radio', { name: 'Teal bubble color' }).click();
  await app.getByRole('button', { name: 'Close', exact: true }).last().click();

  await choose(app, 'Sign out');
  await app.getByRole('button', { name: 'Switch to bob@alpha.test' }).click();
  await isAtHome(app, 'bob');
  expect(await theme()).toEqual(['System', 'Blue bubble color']);
  await choose(app, 'Sign out');
  await app.getByRole('button', { name: 'Switch to alice@alpha.test' }).click();
  await isAtHome(app, 'alice');
  await reload();
  await isAtHome(app, 'alice');
  expect(await theme()).toEqual(['Night', 'Teal bubble color']);
});

test('a telephone link in another app brings the number into the dial field', async () => {
  const { app, controls } = await (await openTown()).signIn('alice');
  await controls.home();
  await controls.openLink('tel:+41 (44) 123-45-67');
  await expect.poll(() => app.getByRole('searchbox').inputValue()).toBe('+41441234567');
});
